/**
 * Shows the engine on the page under its own names, for the host, the debug console and tests: functions and tables as they
 * are, the slots of the engine's state as accessors. The engine and the app import instead.
 */
import * as pageNames from './pageNames'
import { engine } from './state/engine'

Object.assign(window, pageNames)

for (const slot of Object.keys(engine) as (keyof typeof engine)[]) {
  Object.defineProperty(window, slot, {
    configurable: true,
    get: () => engine[slot],
    set: (value) => {
      Object.assign(engine, { [slot]: value })
    },
  })
}
