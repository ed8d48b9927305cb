/**
 * Keeps one broken object, a damaged saved drawing for instance, from taking the chart with it. The others go on, and the
 * console tells of it once, not with every frame and tick.
 */
const reported = new WeakSet<object>()

export function guarded(obj: object, work: () => void): void {
  try {
    work()
  } catch (error) {
    if (reported.has(obj)) return
    reported.add(obj)
    console.error(error, obj)
  }
}

/** The same for painting: whatever the object leaves set on the context goes with it. */
export function guardedPaint(ctx: CanvasRenderingContext2D, obj: object, paint: () => void): void {
  ctx.save()
  guarded(obj, paint)
  ctx.restore()
}
