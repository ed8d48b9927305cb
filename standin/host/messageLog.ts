/** The log of the latest calls and messages between the host app and the page, newest first. */
import { findElement } from './choices'

const maxEntries = 200

export function logMessage(sender: 'app' | 'page', name: string, payload?: unknown) {
  const entry = document.createElement('li')
  entry.className = sender
  const time = document.createElement('small')
  time.textContent = new Date().toLocaleTimeString()
  const title = document.createElement('b')
  title.textContent = name
  entry.append(time, title)
  // The payload is searched as text, so an image is also found inside JSON, and only the matched
  // data URL is shown. A missing payload becomes the text "undefined", which doesn't match.
  const imageUrl = /data:image\/[\w+]+;base64,[\w+/=]+/.exec(String(payload))
  if (imageUrl) {
    const image = new Image()
    image.src = imageUrl[0]
    entry.append(image)
  } else if (payload !== undefined) {
    const text = document.createElement('code')
    // Without an image, at most the first 4000 characters are shown, so that long payloads don't
    // flood the log.
    text.textContent = String(payload).slice(0, 4000)
    entry.append(text)
  }
  const list = findElement('#talk ol')
  list.prepend(entry)
  if (list.children.length > maxEntries) list.lastChild?.remove()
}
