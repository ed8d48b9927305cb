/** Every drawing tool: the files beside this one. Each registers itself. */
import.meta.glob(['./*.ts', '!./*.{facts,test}.ts'], { eager: true })
