/** Loads all drawing tools. They are the files in this folder, and each one registers itself. */
import.meta.glob(['./*.ts', '!./*.test.ts'], { eager: true })
