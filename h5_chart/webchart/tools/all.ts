/** Every drawing tool: the files beside this one. Each registers itself. */
import { canvasFillText, getFontSize2, getPaddingSize, getTextareaSize } from '../paint/textBox'
import { wbchart_tools_icon_model_option } from '../vocabulary/iconCatalog'
import {
  _webchart_getPanelStartY_bySet,
  _window_storage_map_key,
  Chart_DrawTools_common_channel,
} from './shared/classTool'
import { createdEditText, removeEditText } from './shared/textEditor'

export { webchart_drawlTools_icon_model } from './icon'
export { wbchart_tools_icon_model_option }

/** What they export comes to the page with them. */
export const pageNames: readonly object[] = [
  {
    canvasFillText,
    getFontSize2,
    getPaddingSize,
    getTextareaSize,
    wbchart_tools_icon_model_option,
    _webchart_getPanelStartY_bySet,
    _window_storage_map_key,
    Chart_DrawTools_common_channel,
    createdEditText,
    removeEditText,
  },
  ...Object.values(import.meta.glob<object>(['./*.ts', '!./*.{facts,test}.ts'], { eager: true })),
]
