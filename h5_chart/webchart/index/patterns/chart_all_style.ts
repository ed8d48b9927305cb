/**
 * All chart patterns in a single indicator. Each chosen pattern computes its results with a hidden
 * indicator record of its own.
 */
import { _webchart_obj_copy } from '../../objects/drawObj'
import { runGuarded } from '../../objects/guard'
import { type IndexModule, indexModules } from '../../objects/kinds'
import { indexDataMap, objSelAssistMap } from '../../state/engine'
import type { DrawObj } from '../../state/records'
import { webChart_IndexOptionsDefault } from '../../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { patternSettings } from '../shared/patternPoints'
import { barsToCompute } from '../shared/series'
import { patternLegend } from './shared/chartPattern'

/** The indicator of a chosen pattern: its hidden record and its module. */
interface SubIndicator {
  readonly typeIndexObj: DrawObj
  readonly objInstance: IndexModule
}

/**
 * Returns one sub-indicator for each chosen pattern, sorted by type code because the keys of `formTypeMap` are numbers.
 */
const subIndicatorsOf = ({ name }: DrawObj): SubIndicator[] => Object.values(indexDataMap[name]?.formTypeMap ?? {})

const legendOf = (obj: DrawObj) => patternLegend('All Chart Patterns', obj)

/**
 * Runs `work`, which handles the chosen patterns one after the other. If a pattern fails, skips the remaining ones, and
 * throws an error that names the step.
 */
function runStep<Result>(stepName: string, work: () => Result): Result {
  try {
    return work()
  } catch (cause) {
    throw new Error(`所有形态指标${stepName}错误`, { cause })
  }
}

/** Creates and computes a sub-indicator for each chosen pattern. */
function createTypes(obj: DrawObj, firstIndex: number, canvasWidth: number): void {
  const defaults = webChart_IndexOptionsDefault()
  for (const type of patternSettings(obj).formType) {
    const objInstance = indexModules.find(type)
    // This indicator can't be a part of itself.
    if (!objInstance || type === obj.type) throw new Error(`There is no chart pattern ${type}`)
    // Messages about new patterns show these texts, so each pattern needs its own.
    const { name, key, label, introKey } = defaults[type]
    const typeIndexObj: DrawObj = {
      ..._webchart_obj_copy(obj, true),
      name: `tool_all_chart_style_${String(Math.random()).replace('.', '')}`,
      type,
    }
    Object.assign(typeIndexObj.strandOption, { name, key, label, introKey })
    indexDataMap[obj.name].formTypeMap[type] = { typeIndexObj, objInstance }
    objInstance.calc?.(typeIndexObj, firstIndex, canvasWidth)
  }
}

function deletePatternData(obj: DrawObj): void {
  for (const { typeIndexObj } of subIndicatorsOf(obj)) {
    delete indexDataMap[typeIndexObj.name]
    delete objSelAssistMap[typeIndexObj.name]
  }
}

export const index_chart_all_style: IndexModule = {
  calc(obj, firstIndex, canvasWidth) {
    deletePatternData(obj)
    const { begin, bars } = barsToCompute(obj, firstIndex, canvasWidth)
    indexDataMap[obj.name] = {
      begin,
      end: begin + bars.length,
      formTypeMap: {},
      indexFileName: 'index_chart_all_style',
      _top_left_TextArr: legendOf(obj),
    }
    // `runStep` adds the name of the step to an error, and `runGuarded` logs it. The patterns before the error stay.
    runGuarded(obj, () => runStep('calc', () => createTypes(obj, firstIndex, canvasWidth)))
  },

  calcNewData(obj, changeType, detail) {
    runStep('更新点', () => {
      for (const { typeIndexObj, objInstance } of subIndicatorsOf(obj))
        objInstance.calcNewData?.(typeIndexObj, changeType, detail)
    })
  },

  draw(ctx, panel, obj, firstIndex, lastIndex) {
    runStep('draw', () => {
      for (const { typeIndexObj, objInstance } of subIndicatorsOf(obj)) {
        // The user may have changed the style since the patterns were computed.
        typeIndexObj.strandOption.styleList = obj.strandOption.styleList
        objInstance.draw(ctx, panel, typeIndexObj, firstIndex, lastIndex)
      }
    })
  },

  isMouseIn: (x, y, obj, panel) =>
    runStep('isMouseIn', () =>
      subIndicatorsOf(obj).some(({ typeIndexObj, objInstance }) => objInstance.isMouseIn?.(x, y, typeIndexObj, panel)),
    ),

  calcCurrentMouseItem(obj) {
    indexDataMap[obj.name]._top_left_TextArr = legendOf(obj)
  },

  destroyed: deletePatternData,
}

/** A pattern type that has a name and settings, but is never found. */
export const index_chart_diffuse_triangle: IndexModule = {
  calc(obj, firstIndex, canvasWidth) {
    const { begin, bars } = barsToCompute(obj, firstIndex, canvasWidth)
    indexDataMap[obj.name] = { begin, end: begin + bars.length }
  },
  draw() {},
}

indexModules.register([T.INDEX_CHART_ALL_STYLE], index_chart_all_style)
indexModules.register([T.INDEX_CHART_DIFFUSE_TRIANGLE], index_chart_diffuse_triangle)
