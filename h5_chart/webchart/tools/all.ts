/** Every drawing tool: the files beside this one. Each registers itself. */
import.meta.glob(['./*.ts', '!./*.test.ts'], { eager: true })
