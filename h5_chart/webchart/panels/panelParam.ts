/** The record of a panel: its defaults, and the fields that a saved chart leaves out. */
import type { _PanelParam } from '../state/records'

export function webChart_initPanelParamConfig(_name: string, _data: Partial<_PanelParam> = {}): _PanelParam {
  throw new Error('not built yet')
}
