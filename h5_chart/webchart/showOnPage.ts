/**
 * Publishes the engine's functions, tables and state on `window`, for hosts, the debug console and tests. Code of the
 * engine and the page imports them instead.
 */
import * as pageNames from './pageNames'
import { engine } from './state/engine'

Object.assign(window, pageNames)

for (const field of Object.keys(engine) as (keyof typeof engine)[]) {
  Object.defineProperty(window, field, {
    configurable: true,
    get: () => engine[field],
    set: (value) => {
      Object.assign(engine, { [field]: value })
    },
  })
}
