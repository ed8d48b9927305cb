/** Codes in the messages of the sockets, and codes of the host's screens. */

export const SocketCmd = {
  ORDERUPDATE: 11,
  PING: 100,
  ACCOUNT: 200,
  VARIETY: 220,
  MARKETSTATUS: 221,
  CHARTSYNC: 301,
} as const

export const TickCategory = { tick: 1, marketStatus: 3, sameTick: 4 } as const

/** The types of ticks. The page ignores ticks from before and after the regular trading hours. */
export const TickType = { virtualTick: 0, realTick: 1, preTick: 5, afterTick: 6 } as const

/** The host's screens that `nativeNavigate` opens. */
export const NavigateTarget = { Calendar: 5, EventDetail: 6 } as const
