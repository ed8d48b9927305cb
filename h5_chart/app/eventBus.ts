/** The page's one event emitter: stores, sockets, host hooks and screens meet here. Handlers run at once, in their order. */
import EventEmitter from 'eventemitter3'

export const eventBus = new EventEmitter()
