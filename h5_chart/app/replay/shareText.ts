/**
 * Keeps the text that the host provides for the picture with a training's result. The host may set the text at any time
 * after the first replay has been opened.
 */
import { ref } from 'vue'

export const shareText = ref('')

export function listenForShareText(): void {
  Object.assign(window, {
    setShareReplayContent(text?: string) {
      shareText.value = text ?? ''
    },
  })
}
