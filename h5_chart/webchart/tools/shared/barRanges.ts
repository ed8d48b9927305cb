/**
 * The bars between two points of a drawing, and what a tool finds out from them. A finding is remembered with its drawing, so
 * that a paint reads the bars anew only after one of them has changed.
 */
import { getXaxisIdx } from '../../axes/viewport'
import { barsOfPanel, seriesVersion } from '../../bars/barStore'
import type { _PanelParam, ChartObject, KLinePoint, Point } from '../../state/records'

/** Indices into the series, both included. */
export interface Span {
  readonly newest: number
  readonly oldest: number
}

/** The bars in the slots from one point to the other. None when all of them lie in the future or before the first bar. */
export function spanBetween(a: Point, b: Point, panel: _PanelParam): Span | undefined {
  const indices = [a, b].map(({ x }) => getXaxisIdx(x, panel).idx)
  const newest = Math.max(Math.min(...indices), 0)
  const oldest = Math.min(Math.max(...indices), barsOfPanel(panel).length - 1)
  return newest <= oldest ? { newest, oldest } : undefined
}

interface Finding<Question, Answer> {
  /** A tick replaces the newest bar; a page that comes in may change any. */
  readonly from: KLinePoint
  readonly to: KLinePoint
  readonly version: number
  readonly question: Question
  readonly answer: Answer
}

/**
 * Makes a reader of spans that remembers the last answer for each drawing. `question` is all else that the answer depends
 * on. Read by index: a series may be long, and a copy of it costs more than most sums.
 */
export function rememberBySpan<Question extends readonly unknown[], Answer>(
  read: (bars: readonly KLinePoint[], span: Span, ...question: Question) => Answer,
): (drawing: ChartObject, panel: _PanelParam, span: Span, ...question: Question) => Answer {
  const findings = new WeakMap<ChartObject, Finding<Question, Answer>>()
  return (drawing, panel, span, ...question) => {
    const bars = barsOfPanel(panel)
    const [from, to, version] = [bars[span.oldest], bars[span.newest], seriesVersion(bars)]
    const known = findings.get(drawing)
    const isSameSpan = known?.from === from && known.to === to && known.version === version
    if (isSameSpan && question.every((value, i) => value === known.question[i])) return known.answer
    const answer = read(bars, span, ...question)
    findings.set(drawing, { from, to, version, question, answer })
    return answer
  }
}
