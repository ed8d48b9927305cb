/** What a replay is doing, and what it is for. */
export const ReplayState = { NOT_START: 0, READY: 1, PLAYING: 2, PAUSE: 3, FINISH: 4 } as const
export const ReplayMode = { NONE: 0, DRILL: 1, EXAM: 2 } as const

/** Where the page keeps the finished trainings that the review service doesn't know whole yet. */
export const untoldKey = 'untoldTrainings'

/** ms between two bars, until the trader chooses another speed. */
export const usualSpeed = 1000
