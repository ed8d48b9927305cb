/**
 * The types of the style panels, and functions to write panels. A panel is data: groups of rows, each with the controls
 * of some settings. `StyleRows.vue` shows a panel. `stylePanels.ts` lists the panels of the drawing tools; indicators
 * and footprints have panels of the same form.
 */
import type { DrawObj } from '../../webchart/engine'
import type { LineRecord } from '../widgets/lineSetting.vue'

/** The path of a setting in the edited record, such as "channel.lineColor". */
type SettingPath = string
export type SettingValue = string | number | boolean

export interface Option {
  readonly value: SettingValue
  readonly label: string
}

export type Control = {
  readonly path: SettingPath
  /** Whether the control stays enabled while the checkbox of its row is off. */
  readonly ignoresCheckbox?: boolean
  /**
   * Only for the kind `select`. Returns other settings that change with this one. Called after each choice, even if the
   * user chooses the current option again.
   */
  readonly linkedSettings?: (value: unknown) => Readonly<Record<SettingPath, unknown>>
} & (
  | { readonly kind: 'colour' | 'width' | 'style' | 'opacity' }
  /** One colour for all levels in a list. */
  | { readonly kind: 'oneColour'; readonly levelsPath: SettingPath }
  | { readonly kind: 'select' | 'choice'; readonly options: readonly Option[] }
  /** A button that switches bold, italic or underlined letters on or off. */
  | { readonly kind: 'letter'; readonly letter: 'B' | 'I' | 'U' }
  /** A field for a number, which is stored as text. */
  | {
      readonly kind: 'text'
      /** Removes wrong characters while the user types. */
      readonly sanitize: (text: string) => string
      /**
       * Returns the text to store when the user leaves the field. Without this function, a text that isn't a number is
       * replaced by the previous value.
       */
      readonly normalize?: (text: string) => string
      readonly unit?: string
    }
  /** A field for a whole number. If the user leaves it empty, it gets its previous value back. */
  | { readonly kind: 'number'; readonly min: number; readonly max: number; readonly unit?: string }
)

export type StyleRow = {
  /** The setting of the checkbox at the start of the row. While it is off, the row's controls are disabled. */
  readonly checkbox?: SettingPath
  /** A setting of another row. While it is off, this row is disabled. */
  readonly requiredSetting?: SettingPath
} & (
  | { readonly kind: 'row'; readonly label?: string; readonly controls: readonly Control[] }
  /** A line with its colour, width, dash style and arrowheads. */
  | { readonly kind: 'line'; readonly label: string; readonly path: SettingPath }
  | LevelsRow
  /** Several lists of levels, with tabs that switch between them. */
  | { readonly kind: 'lists'; readonly lists: readonly (LevelsRow & { readonly name: string })[] }
  /** A field for a text of several lines. */
  | { readonly kind: 'area'; readonly path: SettingPath; readonly placeholder: string }
)

/** A list of levels. Each level has a row with its line, and the ratio or the label of the level. */
interface LevelsRow {
  readonly kind: 'levels'
  readonly path: SettingPath
  readonly visibleField: string
  readonly ratioField?: string
  readonly labelField?: string
  /** Returns the list with a new level. The user can add and remove levels only if this function exists. */
  readonly withNewLevel?: (levels: readonly Level[]) => Level[]
  /** Whether the drawing's `lineColor` becomes "multiple" when the colours of the levels differ. */
  readonly marksMixedColours?: boolean
}

/** A level of a drawing, such as a Fibonacci ratio, with the style of its line. */
export type Level = LineRecord & Readonly<Record<string, unknown>>

export interface StyleGroup {
  readonly name: string
  readonly rows: readonly StyleRow[]
}

/**
 * A group, row or control that only some of the tools have. Panels write a condition before it, as in
 * `isLine && row(…)`. If the result is `false`, the panel is shown without this part.
 */
export type Optional<Part> = Part | false
export const withoutMissingParts = <Part>(parts: readonly Optional<Part>[]): Part[] =>
  parts.filter((part): part is Part => part !== false)

/** The content of a style panel. */
export type StyleGroups = readonly Optional<StyleGroup>[]

/** Returns the content of a drawing's style panel. Called again whenever a setting that it reads has changed. */
export type StylePanel = (drawing: DrawObj) => StyleGroups

// The following functions create the groups, rows and controls of the panels.

export const group = (name: string, ...rows: readonly Optional<StyleRow>[]): StyleGroup => ({
  name,
  rows: withoutMissingParts(rows),
})
export const row = (label: string | undefined, ...controls: readonly Optional<Control>[]): StyleRow => ({
  kind: 'row',
  label,
  controls: withoutMissingParts(controls),
})
/** Creates a row that begins with a checkbox. Its controls are disabled while the checkbox is off. */
export const checkboxRow = (
  checkbox: SettingPath,
  label: string,
  ...controls: readonly Optional<Control>[]
): StyleRow => ({ ...row(label, ...controls), checkbox })
/**
 * Creates a row for a line: its colour, width, dash style and ends, as far as the line has them. Without a path, these
 * settings are fields of the drawing itself.
 */
export const lineRow = (label: string, path: SettingPath = '', checkbox?: SettingPath): StyleRow => ({
  kind: 'line',
  label,
  path,
  checkbox,
})

export const colourPicker = (path: SettingPath): Control => ({ kind: 'colour', path })
export const opacitySlider = (path: SettingPath): Control => ({ kind: 'opacity', path })
/** Creates a control with one button for each option. */
export const optionButtons = (path: SettingPath, options: readonly Option[]): Control => ({
  kind: 'choice',
  path,
  options,
})
/** Creates a field that opens a list of options. */
export const select = (
  path: SettingPath,
  options: readonly Option[],
  more?: Pick<Control, 'linkedSettings'>,
): Control => ({ kind: 'select', path, options, ...more })
/** Returns options for a setting that stores the number of the chosen label: 1, 2 and so on. */
export const numberedOptions = (labels: readonly string[]): Option[] =>
  labels.map((label, i) => ({ value: i + 1, label }))
export const widthPicker = (path: SettingPath): Control => ({ kind: 'width', path })
export const dashPicker = (path: SettingPath): Control => ({ kind: 'style', path })
export const letterButton = (path: SettingPath, letter: 'B' | 'I' | 'U'): Control => ({
  kind: 'letter',
  path,
  letter,
})
export const wholeNumberField = (path: SettingPath, min: number, max: number, unit?: string): Control => ({
  kind: 'number',
  path,
  min,
  max,
  unit,
})
/** Lets a control stay enabled while the checkbox of its row is off. */
export const independentOfCheckbox = (control: Control): Control => ({ ...control, ignoresCheckbox: true })
/** Disables rows while a setting of another row is off. */
export const rowsRequiring = (requiredSetting: SettingPath, ...rows: readonly StyleRow[]): StyleRow[] =>
  rows.map((row) => ({ ...row, requiredSetting }))
