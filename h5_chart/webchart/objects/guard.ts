/**
 * Keeps a broken chart object, such as a damaged saved drawing, from breaking the whole chart: all other objects go on
 * working. The error of a broken object is logged only once, not with every frame and tick.
 */
const loggedObjects = new WeakSet<object>()

/** Calls `callback`, which handles `obj`. If it fails, logs the error and returns false. */
export function runGuarded(obj: object, callback: () => void): boolean {
  try {
    callback()
    return true
  } catch (error) {
    if (!loggedObjects.has(obj)) console.error(error, obj)
    loggedObjects.add(obj)
    return false
  }
}

/**
 * Calls `paint`, which paints several objects with `paintGuarded`. Saves the context once for all of them. Each object
 * must set the colours, line style and font that it uses, and must restore everything else that it changes.
 */
export function paintWithSavedState(ctx: CanvasRenderingContext2D, paint: () => void): void {
  ctx.save()
  paint()
  ctx.restore()
}

/** Paints one object of a layer. If that fails, restores the context as it was at the start of the layer. */
export function paintGuarded(ctx: CanvasRenderingContext2D, obj: object, paint: () => void): void {
  if (!runGuarded(obj, paint)) {
    // `paintWithSavedState` has saved the state. It is saved again for the next object.
    ctx.restore()
    ctx.save()
  }
  ctx.setLineDash([])
}
