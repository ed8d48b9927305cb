/**
 * Shows the engine on the page under its own names, for the host, the debug console and tests: functions and tables as they
 * are, the slots of the engine's state as accessors. The engine and the app import instead.
 */
import * as door from './engine'

const names = Object.entries(door).filter(([name]) => !(name in window))
Object.assign(window, Object.fromEntries(names))

for (const slot of Object.keys(door.engine) as (keyof typeof door.engine)[]) {
  Object.defineProperty(window, slot, {
    configurable: true,
    get: () => door.engine[slot],
    set: (value) => {
      Object.assign(door.engine, { [slot]: value })
    },
  })
}
