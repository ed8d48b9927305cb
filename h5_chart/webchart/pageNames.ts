/**
 * Shows the engine on the page under its own names, for the host, the debug console and tests: functions and tables as they
 * are, the slots of the engine's state as accessors. The engine and the app import instead.
 */
import * as door from './engine'

/** Names of the page itself and of its browser stay what they are. */
export function showOnPage(names: object): void {
  Object.assign(window, Object.fromEntries(Object.entries(names).filter(([name]) => !(name in window))))
}

showOnPage(door)

for (const slot of Object.keys(door.engine) as (keyof typeof door.engine)[]) {
  Object.defineProperty(window, slot, {
    configurable: true,
    get: () => door.engine[slot],
    set: (value) => {
      Object.assign(door.engine, { [slot]: value })
    },
  })
}
