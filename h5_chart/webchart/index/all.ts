/** Imports all indicators: the files in this folder, and the chart patterns. Each file registers its indicators. */
import.meta.glob(['./*.ts', './patterns/*.ts', '!./**/*.test.ts'], { eager: true })
