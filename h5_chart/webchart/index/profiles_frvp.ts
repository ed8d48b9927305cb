/**
 * The fixed range volume profile (FRVP) as an indicator. Saved charts may contain it, but it shows nothing, because
 * the FRVP is a drawing tool.
 */
import { type IndexModule, indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

export const index_profiles_frvp: IndexModule = { draw() {} }

indexModules.register([T.INDEX_PROFILES_FRVP], index_profiles_frvp)
