/** The state of a replay. */
export const ReplayState = { NOT_START: 0, READY: 1, PLAYING: 2, PAUSE: 3, FINISH: 4 } as const
/** What the user does in a replay: a training (`DRILL`) or an exam. */
export const ReplayMode = { NONE: 0, DRILL: 1, EXAM: 2 } as const

/** The storage key of the finished trainings that haven't been reported completely to the review service. */
export const unreportedTrainingsKey = 'untoldTrainings'

/** The time between two bars in ms, until the user chooses another speed. */
export const defaultBarIntervalMs = 1000
