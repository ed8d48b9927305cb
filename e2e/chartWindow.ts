/**
 * The type of the chart page's `window`, for tests that run functions in the page. It is derived from the modules that
 * put their names there, so the type check reports a test that uses a name that no longer exists. Each test file that
 * needs the type declares it:
 *
 *     declare const window: ChartWindow
 *
 * The names from `lazyModules.ts` are missing until their code has loaded. The type doesn't show this, so wait for one of
 * them before you use any.
 */
import type { eventBus } from '../h5_chart/app/eventBus'
import type { HostMessages } from '../h5_chart/app/host/messages'
import type { t } from '../h5_chart/app/locales/translator'
import type { HostFunctionName } from '../h5_chart/hostCalls'
import type * as lazyModules from '../h5_chart/webchart/lazyModules'
import type * as pageNames from '../h5_chart/webchart/pageNames'
import type { engine } from '../h5_chart/webchart/state/engine'

/** The functions for hosts. */
export interface HostFunctions extends Record<HostFunctionName, (json?: string) => void> {
  getHasDialog(): boolean
  setShareReplayContent(text?: string): void
}

type EngineNames = typeof pageNames & typeof lazyModules & typeof engine

interface PageNames {
  eventBus: typeof eventBus
  t: typeof t
}

/** The functions of the host app, which the stand-in or the test provides. */
interface HostBridge {
  native: { [Message in keyof HostMessages]?: (json?: string) => void }
}

export type ChartWindow = Window & typeof globalThis & HostFunctions & EngineNames & PageNames & HostBridge
