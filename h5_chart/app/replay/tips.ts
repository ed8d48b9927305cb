/**
 * Shows tips at the buttons of the control bar to new users. Each tip appears at most once on a
 * device, and one tip at a time.
 */
import { onBeforeUnmount, ref } from 'vue'
import { t } from '../locales/translator'
import { readStorage, writeStorage } from '../storage'

interface Tip {
  readonly button: 'mode' | 'start' | 'exit'
  readonly textKey: string
  readonly duration?: number
}
/** Each key is the storage key that marks the tip as shown. */
const tips = {
  showSelModeTips: { button: 'mode', textKey: 'chart.selReplayMode' },
  showStartReplayTips: { button: 'start', textKey: 'chart.clickToStartReplay' },
  showExitReplayTips: { button: 'exit', textKey: 'chart.exitReplay', duration: 5000 },
  showRestartTips: { button: 'mode', textKey: 'chart.changeModeRestart' },
} as const satisfies Record<string, Tip>

export function useTips() {
  const tip = ref<Tip>()
  let timer: ReturnType<typeof setTimeout> | undefined
  onBeforeUnmount(() => clearTimeout(timer))

  function showTip(key: keyof typeof tips, delay = 0): void {
    if (readStorage(key)) return
    clearTimeout(timer)
    timer = setTimeout(() => {
      writeStorage(key, true)
      tip.value = tips[key]
    }, delay)
  }
  function hideTip(): void {
    tip.value = undefined
  }
  /** Returns the props of the `tooltip` around a button. */
  const tipProps = (button: Tip['button']) => ({
    show: tip.value?.button === button,
    text: tip.value && t(tip.value.textKey),
    duration: tip.value?.duration,
    position: 'top' as const,
    'onUpdate:show': hideTip,
  })
  return { showTip, hideTip, tipProps }
}
