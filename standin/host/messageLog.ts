/** The list of what the app and the page say to each other, the newest on top. */
import { find } from './choices'

const longestList = 200

export function note(speaker: 'app' | 'page', name: string, payload?: unknown) {
  const entry = document.createElement('li')
  entry.className = speaker
  const time = document.createElement('small')
  time.textContent = new Date().toLocaleTimeString()
  const title = document.createElement('b')
  title.textContent = name
  entry.append(time, title)
  const picture = /data:image\/[\w+]+;base64,[\w+/=]+/.exec(String(payload))
  if (picture) {
    const image = new Image()
    image.src = picture[0]
    entry.append(image)
  } else if (payload !== undefined) {
    const text = document.createElement('code')
    text.textContent = String(payload).slice(0, 4000)
    entry.append(text)
  }
  const list = find('#talk ol')
  list.prepend(entry)
  if (list.children.length > longestList) list.lastChild?.remove()
}
