/**
 * What a drawing's style panel offers, as data: groups of rows, and in each row the controls of a few settings. A setting goes
 * by its path in the drawing, such as "channel.lineColor". `StyleRows.vue` shows them, `stylePanels.ts` lists the panels.
 */
import type { DrawObj } from '../../webchart/engine'
import type { LineRecord } from '../widgets/lineSetting.vue'

type Path = string
type Value = string | number | boolean

export interface Option {
  readonly value: Value
  readonly label: string
}

export type Control =
  | { readonly kind: 'colour' | 'width' | 'style' | 'opacity'; readonly path: Path }
  | { readonly kind: 'select' | 'choice'; readonly path: Path; readonly options: readonly Option[] }
  /** Letters that are on or off: bold, italic, underlined. */
  | { readonly kind: 'letter'; readonly path: Path; readonly letter: 'B' | 'I' | 'U' }
  /** What was typed, cleaned at each keystroke. */
  | { readonly kind: 'text'; readonly path: Path; readonly clean: (text: string) => string; readonly unit?: string }

/** A setting that switches the row's controls on. */
interface Ticked {
  readonly tick?: Path
}

export type StyleRow =
  | (Ticked & { readonly kind: 'row'; readonly label?: string; readonly controls: readonly Control[] })
  | (Ticked & { readonly kind: 'line'; readonly label: string; readonly path: Path })
  | {
      readonly kind: 'levels'
      readonly path: Path
      /** Fields of a level. */
      readonly tick: string
      readonly ratio?: string
      readonly label?: string
      /** Levels can be taken away, and this one added. */
      readonly added?: () => Level
    }
  | { readonly kind: 'area'; readonly path: Path; readonly placeholder: string }

export type Level = LineRecord & Readonly<Record<string, unknown>>

export interface StyleGroup {
  readonly name: string
  readonly rows: readonly StyleRow[]
}

/** Called anew whenever a setting that it reads has changed. */
export type StylePanel = (drawing: DrawObj) => readonly StyleGroup[]

// What panels are written with.

export const group = (name: string, ...rows: readonly StyleRow[]): StyleGroup => ({ name, rows })
export const row = (label: string | undefined, ...controls: readonly Control[]): StyleRow => ({
  kind: 'row',
  label,
  controls,
})
/** A row whose controls serve only while it is ticked. */
export const ticked = (tick: Path, label: string, ...controls: readonly Control[]): StyleRow => ({
  kind: 'row',
  tick,
  label,
  controls,
})
/** Colour, width, dashes and ends of a line, as far as it has them; without a path, of the drawing's own. */
export const line = (label: string, path: Path = '', tick?: Path): StyleRow => ({ kind: 'line', label, path, tick })

export const colour = (path: Path): Control => ({ kind: 'colour', path })
export const opacity = (path: Path): Control => ({ kind: 'opacity', path })
export const choice = (path: Path, options: readonly Option[]): Control => ({ kind: 'choice', path, options })
export const select = (path: Path, options: readonly Option[]): Control => ({ kind: 'select', path, options })
