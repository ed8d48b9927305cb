/**
 * What a drawing's style panel offers, as data: groups of rows, and in each row the controls of a few settings. A setting goes
 * by its path in the drawing, such as "channel.lineColor". `StyleRows.vue` shows them, `stylePanels.ts` lists the panels.
 */
import type { DrawObj } from '../../webchart/engine'
import type { LineRecord } from '../widgets/lineSetting.vue'

type Path = string
export type Value = string | number | boolean

export interface Option {
  readonly value: Value
  readonly label: string
}

export type Control = {
  readonly path: Path
  /** Serves also while its row's tick is off. */
  readonly isFree?: boolean
  /** Other settings that a choice from a list takes along, also one that is made again. */
  readonly sets?: (value: unknown) => Readonly<Record<Path, unknown>>
} & (
  | { readonly kind: 'colour' | 'width' | 'style' | 'opacity' }
  /** One colour for all levels of a list. */
  | { readonly kind: 'oneColour'; readonly levels: Path }
  | { readonly kind: 'select' | 'choice'; readonly options: readonly Option[] }
  /** Letters that are on or off: bold, italic, underlined. */
  | { readonly kind: 'letter'; readonly letter: 'B' | 'I' | 'U' }
  /** A number as it was typed, cleaned at each keystroke. */
  | {
      readonly kind: 'text'
      readonly clean: (text: string) => string
      /** What is kept when the field is left; without it, one that holds no number takes its value back. */
      readonly settle?: (text: string) => string
      readonly unit?: string
    }
  /** A whole number; an emptied field takes its value back. */
  | { readonly kind: 'number'; readonly min: number; readonly max: number; readonly unit?: string }
)

export type StyleRow = {
  /** A setting that switches the row on. */
  readonly tick?: Path
  /** A setting of another row without which this one does nothing. */
  readonly needs?: Path
} & (
  | { readonly kind: 'row'; readonly label?: string; readonly controls: readonly Control[] }
  | { readonly kind: 'line'; readonly label: string; readonly path: Path }
  | LevelsRow
  /** Lists that share one place. */
  | { readonly kind: 'lists'; readonly lists: readonly (LevelsRow & { readonly name: string })[] }
  | { readonly kind: 'area'; readonly path: Path; readonly placeholder: string }
)

interface LevelsRow {
  readonly kind: 'levels'
  readonly path: Path
  /** Fields of a level. */
  readonly on: string
  readonly ratio?: string
  readonly label?: string
  /** Levels can be taken away, and this gives the list with one more. */
  readonly add?: (levels: readonly Level[]) => Level[]
  /** The drawing's own colour says "multiple" once the levels differ. */
  readonly mixes?: boolean
}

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
export const width = (path: Path): Control => ({ kind: 'width', path })
export const dashes = (path: Path): Control => ({ kind: 'style', path })
export const letter = (path: Path, name: 'B' | 'I' | 'U'): Control => ({ kind: 'letter', path, letter: name })
export const wholeNumber = (path: Path, min: number, max: number, unit?: string): Control => ({
  kind: 'number',
  path,
  min,
  max,
  unit,
})
/** A control that doesn't follow its row's tick. */
export const free = (control: Control): Control => ({ ...control, isFree: true })
/** Rows that do nothing without another row's setting. */
export const onlyWith = (needs: Path, ...rows: readonly StyleRow[]): StyleRow[] =>
  rows.map((each) => ({ ...each, needs }))
