/**
 * Keeps the host's text for the picture that users share after a replay. The host may set the text at any time after
 * the first replay has been opened.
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
