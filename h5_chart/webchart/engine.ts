/** The engine's one door: of the engine, the app imports this file alone. */
export * from './state/engine'
export * from './state/lookups'
export * from './state/messages'
export type * from './state/records'
export * from './vocabulary/enumerations'
export * from './vocabulary/platform'
export * from './vocabulary/toolTypes'
