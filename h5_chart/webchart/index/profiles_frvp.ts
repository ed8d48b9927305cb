/** A profile of a fixed range is a drawing. Saved charts may hold an indicator of that name: it shows nothing. */
import { type IndexModule, indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

export const index_profiles_frvp: IndexModule = { draw() {} }

indexModules.register([T.INDEX_PROFILES_FRVP], index_profiles_frvp)
