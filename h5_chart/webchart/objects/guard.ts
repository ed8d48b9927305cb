/**
 * Keeps one broken object, a damaged saved drawing for instance, from taking the chart with it. The others go on, and the
 * console tells of it once, not with every frame and tick.
 */
const reported = new WeakSet<object>()

/** False when the work has failed. */
export function guarded(obj: object, work: () => void): boolean {
  try {
    work()
    return true
  } catch (error) {
    if (!reported.has(obj)) console.error(error, obj)
    reported.add(obj)
    return false
  }
}

/**
 * Paints objects one by one. Each sets the colours, line and font that it uses; whatever else it changes on the context, it
 * puts back itself. A layer saves the context once, for what a broken object leaves behind.
 */
export function paintLayer(ctx: CanvasRenderingContext2D, paint: () => void): void {
  ctx.save()
  paint()
  ctx.restore()
}

/** Paints one object of a layer. */
export function guardedPaint(ctx: CanvasRenderingContext2D, obj: object, paint: () => void): void {
  if (!guarded(obj, paint)) {
    ctx.restore()
    ctx.save()
  }
  ctx.setLineDash([])
}
