/** Every indicator: the files beside this one, and those of the patterns. Each registers itself. */
import.meta.glob(['./*.ts', './patterns/*.ts', '!./**/*.test.ts'], { eager: true })
