/** The host's own words for the card with a training's result. It may hand them over at any time from the first replay on. */
import { ref } from 'vue'

export const shareText = ref('')

export function listenForShareText(): void {
  Object.assign(window, {
    setShareReplayContent(text?: string) {
      shareText.value = text ?? ''
    },
  })
}
