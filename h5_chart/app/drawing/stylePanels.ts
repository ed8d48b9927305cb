/**
 * Finds the style panel of a drawing tool. `tables/drawTools.ts` contains the name of each tool's panel. To add a
 * panel, export a function with its name from a file in `panels/`.
 */
import type { Component } from 'vue'
import { drawToolOf, type StylePanelName } from '../tables/drawTools'
import contentImg from './contentImg.vue'
import longShortPosition from './longShortPosition.vue'
import * as channels from './panels/channels'
import * as fibonacci from './panels/fibonacci'
import * as gann from './panels/gann'
import * as lines from './panels/lines'
import * as shapes from './panels/shapes'
import * as texts from './panels/texts'
import * as volumes from './panels/volumes'
import type { StylePanel } from './styleRows'

/** Panels that need a component of their own, because they contain more than rows of settings. */
const components = { longShortPosition, contentImg }

const panels: Readonly<Record<Exclude<StylePanelName, keyof typeof components>, StylePanel>> = {
  ...channels,
  ...fibonacci,
  ...gann,
  ...lines,
  ...shapes,
  ...texts,
  ...volumes,
}

/** Returns the panel of a drawing tool, or undefined if `panelsByName` doesn't contain it. */
const findPanel = <Panel>(panelsByName: Readonly<Record<string, Panel | undefined>>, type: number): Panel | undefined =>
  panelsByName[drawToolOf(type)?.panel ?? '']

export const stylePanelOf = (type: number) => findPanel<StylePanel>(panels, type)
export const styleComponentOf = (type: number) => findPanel<Component>(components, type)
