/** What is stored of a panel's fields, and which of them are a user's. */

/** What a saved chart leaves out: its place, its scroll and zoom, its locks, and everything that is worked out anew. */
export const notNeedSyncKey: readonly string[] = [
  'cur_utc',
  'xOffset',
  'yOffset',
  'xOffset_prev',
  'yOffset_prev',
  'child',
  'offscreenCanvas',
  'canvasWrap',
  'draw_edit_lock',
  'hide_type',
  'magnet_type',
  'continuousDraw',
  'new_data_count',
  'x_stand_idx0',
  'isReplay',
  'idx0_timestamp',
  'x_stand_array',
  '_newPrice_obj',
  '_load_one_line_time_s',
  'trading_session',
  'parentBoxCoverCanvas',
  '_fixedOrderId',
  '_fixedOrderId_x',
  '_fixedOrderId_focusRect_panelName',
  '_fixedOrderId_focus',
  'zoomInList',
  'x_axis',
  'y_axis',
  'width',
  'height',
  'rateLevel',
  'wItem',
  'wItemRect',
  'x',
  'y',
  'relativeX',
  'relativeY',
  '_y_scale_ratio',
]

/** What a saved chart tells of the view that it was last seen in, which follows from the bars, the finger and the screen. */
const viewFields: readonly string[] = [
  'first_element_idx',
  'last_element_idx',
  'axisXY_rightBottom_cross_visibility',
  'vItemFixed',
  '_yCurTopPixel',
  '_yCurTopValue',
  '_yCurBottomPixel',
  '_yCurBottomValue',
  '_yMaxPrice',
  '_yMinPrice',
]

/** Whether a user of another device would miss a change of it. */
export const isUserField = (field: string): boolean => !notNeedSyncKey.includes(field) && !viewFields.includes(field)
