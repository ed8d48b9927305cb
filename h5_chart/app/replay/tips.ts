/** What the control bar shows to a newcomer: each tip once on a device, and one at a time. */
import { onBeforeUnmount, ref } from 'vue'
import { t } from '../locales/translator'
import { readStorage, writeStorage } from '../storage'

interface Tip {
  readonly at: 'mode' | 'start' | 'exit'
  readonly text: string
  readonly duration?: number
}
const tips = {
  showSelModeTips: { at: 'mode', text: 'chart.selReplayMode' },
  showStartReplayTips: { at: 'start', text: 'chart.clickToStartReplay' },
  showExitReplayTips: { at: 'exit', text: 'chart.exitReplay', duration: 5000 },
  showRestartTips: { at: 'mode', text: 'chart.changeModeRestart' },
} as const satisfies Record<string, Tip>

export function useTips() {
  const tip = ref<Tip>()
  let timer: ReturnType<typeof setTimeout> | undefined
  onBeforeUnmount(() => clearTimeout(timer))

  function giveTip(key: keyof typeof tips, delay = 0): void {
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
  /** For the `tooltip` around a button. */
  const tipAt = (place: Tip['at']) => ({
    show: tip.value?.at === place,
    text: tip.value && t(tip.value.text),
    duration: tip.value?.duration,
    position: 'top' as const,
    'onUpdate:show': hideTip,
  })
  return { giveTip, hideTip, tipAt }
}
