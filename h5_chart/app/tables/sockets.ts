/** Codes of the push sockets' frames and of the host's screens. */

export const SocketCmd = {
  ORDERUPDATE: 11,
  PING: 100,
  ACCOUNT: 200,
  VARIETY: 220,
  MARKETSTATUS: 221,
  CHARTSYNC: 301,
} as const

export const TickCategory = { tick: 1, marketStatus: 3, sameTick: 4 } as const

/** Ticks before and after regular trading are dropped. */
export const TickType = { virtualTick: 0, realTick: 1, preTick: 5, afterTick: 6 } as const

export const NavigateTarget = { Calendar: 5, EventDetail: 6 } as const
