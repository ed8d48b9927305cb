/** All chart patterns as one indicator. Each chosen kind works by itself, on a record that nobody else knows. */
import { _webchart_obj_copy } from '../../objects/drawObj'
import { guarded } from '../../objects/guard'
import { type IndexModule, indexModules } from '../../objects/kinds'
import { indexDataMap, objSelAssistMap } from '../../state/engine'
import type { DrawObj } from '../../state/records'
import { webChart_IndexOptionsDefault } from '../../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { patternSettings } from '../shared/patternPoints'
import { barsToCompute } from '../shared/series'
import { patternLegend } from './shared/chartPattern'

interface FormType {
  readonly typeIndexObj: DrawObj
  readonly objInstance: IndexModule
}

/** By the codes of the kinds, and so in their order, whatever the order of the choice. */
const formTypesOf = ({ name }: DrawObj): FormType[] => Object.values(indexDataMap[name]?.formTypeMap ?? {})

const legendOf = (obj: DrawObj) => patternLegend('All Chart Patterns', obj)

/** The first kind that fails ends the work for all after it. */
function during<Result>(what: string, work: () => Result): Result {
  try {
    return work()
  } catch (cause) {
    throw new Error(`所有形态指标${what}错误`, { cause })
  }
}

function createTypes(obj: DrawObj, firstIndex: number, width: number): void {
  const defaults = webChart_IndexOptionsDefault()
  for (const type of patternSettings(obj).formType) {
    const objInstance = type === obj.type ? undefined : indexModules.find(type)
    if (!objInstance) throw new Error(`There is no chart pattern ${type}`)
    // Its notices name the kind.
    const { name, key, label, introKey } = defaults[type]
    const typeIndexObj: DrawObj = {
      ..._webchart_obj_copy(obj, true),
      name: `tool_all_chart_style_${String(Math.random()).replace('.', '')}`,
      type,
    }
    Object.assign(typeIndexObj.strandOption, { name, key, label, introKey })
    indexDataMap[obj.name].formTypeMap[type] = { typeIndexObj, objInstance }
    objInstance.calc?.(typeIndexObj, firstIndex, width)
  }
}

function destroyed(obj: DrawObj): void {
  for (const { typeIndexObj } of formTypesOf(obj)) {
    delete indexDataMap[typeIndexObj.name]
    delete objSelAssistMap[typeIndexObj.name]
  }
}

export const index_chart_all_style: IndexModule = {
  calc(obj, firstIndex, width) {
    destroyed(obj)
    const { begin, bars } = barsToCompute(obj, firstIndex, width)
    indexDataMap[obj.name] = {
      ...{ begin, end: begin + bars.length, formTypeMap: {} },
      indexFileName: 'index_chart_all_style',
      _top_left_TextArr: legendOf(obj),
    }
    guarded(obj, () => during('calc', () => createTypes(obj, firstIndex, width)))
  },

  calcNewData(obj, kind, detail) {
    during('更新点', () => {
      for (const { typeIndexObj, objInstance } of formTypesOf(obj))
        objInstance.calcNewData?.(typeIndexObj, kind, detail)
    })
  },

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    during('draw', () => {
      for (const { typeIndexObj, objInstance } of formTypesOf(obj)) {
        typeIndexObj.strandOption.styleList = obj.strandOption.styleList
        objInstance.draw(ctx, panel, typeIndexObj, firstIndex, lastIndex)
      }
    })
  },

  isMouseIn: (x, y, obj, panel) =>
    during('isMouseIn', () =>
      formTypesOf(obj).some(({ typeIndexObj, objInstance }) => objInstance.isMouseIn?.(x, y, typeIndexObj, panel)),
    ),

  calcCurrentMouseItem(obj) {
    indexDataMap[obj.name]._top_left_TextArr = legendOf(obj)
  },

  destroyed,
}

/** A kind that has a name and settings, but finds nothing. */
export const index_chart_diffuse_triangle: IndexModule = {
  calc(obj, firstIndex, width) {
    const { begin, bars } = barsToCompute(obj, firstIndex, width)
    indexDataMap[obj.name] = { begin, end: begin + bars.length }
  },
  draw() {},
}

indexModules.register([T.INDEX_CHART_ALL_STYLE], index_chart_all_style)
indexModules.register([T.INDEX_CHART_DIFFUSE_TRIANGLE], index_chart_diffuse_triangle)
