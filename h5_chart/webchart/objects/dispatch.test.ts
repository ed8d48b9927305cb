/*
 * Checks that `drawTools` keeps the drawings of one layer independent of each other and obeys the
 * panel's hide setting. Stub tools are registered for a few types and record what they see. In the
 * failure test, the drawings are painted inside `paintWithSavedState`, because the recovery after
 * an error restores the state that was saved there.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { addPanel, clearCharts } from '../testing/fixtures'
import { drawHideType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { drawTools } from './dispatch'
import { createNewDrawingObj } from './drawObj'
import { paintWithSavedState } from './guard'
import { drawToolModules } from './kinds'

afterEach(clearCharts)

test('a drawing that fails to paint or has no tool doesn’t keep the next drawing from being painted', () => {
  const consoleError = vi.spyOn(console, 'error').mockImplementation(() => {})
  const panel = addPanel('main')
  const ctx = panel.offscreenCanvas.getContext('2d')!
  const paintedAlphas: number[] = []
  // The error leaves an alpha of 0.1 behind. Unless `paintGuarded` restores the context, the third
  // drawing records 0.1 instead of 1.
  drawToolModules.register([T.PROJECTION], {
    draw: () => {
      ctx.globalAlpha = 0.1
      throw new Error('broken')
    },
  })
  drawToolModules.register([T.TEST_THREE_POINTS_TO_LINE], { draw: () => paintedAlphas.push(ctx.globalAlpha) })
  const drawings = [T.PROJECTION, T.SAIF_FORM, T.TEST_THREE_POINTS_TO_LINE].map((type) =>
    createNewDrawingObj(type, panel),
  )
  const paint = () => {
    paintWithSavedState(ctx, () => {
      for (const drawing of drawings) drawTools(ctx, drawing, panel)
    })
  }
  paint()
  paint()
  expect(paintedAlphas).toEqual([1, 1])
  expect(consoleError, 'logged once, not with every frame').toHaveBeenCalledOnce()
})

test('a drawing isn’t painted while all objects of its chart are hidden', () => {
  const panel = addPanel('main')
  const ctx = panel.offscreenCanvas.getContext('2d')!
  const draw = vi.fn()
  drawToolModules.register([T.TEST_THREE_POINTS_TO_LINE], { draw })
  const drawing = createNewDrawingObj(T.TEST_THREE_POINTS_TO_LINE, panel)
  drawTools(ctx, drawing, panel)
  // The call before this line has painted the drawing, so a single recorded call shows that the
  // second one returned early.
  panel.hide_type = drawHideType.ALL
  drawTools(ctx, drawing, panel)
  expect(draw).toHaveBeenCalledOnce()
})
