/** The style panels, by the names that `tables/drawTools.ts` gives them. A new one is a few lines in the file of its family. */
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

/** Panels with rules of their own. */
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

/** The panel in `all` that a tool's line names. */
const panelIn = <Panel>(all: Readonly<Record<string, Panel | undefined>>, type: number): Panel | undefined =>
  all[drawToolOf(type)?.panel ?? '']

export const stylePanelOf = (type: number) => panelIn<StylePanel>(panels, type)
export const styleComponentOf = (type: number) => panelIn<Component>(components, type)
