/** Loads the HTML files of the news pages in tests, and collects the messages that the pages send to the host. */
import { page } from '../state'

export const messages: { type: string; payload: unknown }[] = []

/** Puts the body of an HTML file into the document, and resets the values and messages of the previous test. */
export function openPage(pageHtml: string): void {
  document.body.innerHTML = /<body>([\s\S]*?)<script/.exec(pageHtml)![1]!
  document.documentElement.setAttribute('style', 'font-size: 100px')
  page.allNewsObj = {}
  page.stockIdAll = []
  messages.length = 0
  const bridge = {
    get: (_: object, type: string) => (text: string) => messages.push({ type, payload: JSON.parse(text) }),
  }
  Object.assign(window, { nativeMethod: new Proxy({}, bridge) })
}

export const colors = { type: 2, up: '#00a480', down: '#e63c51', mainColor: '#2a78fe' }

export const $ = (selector: string) => document.querySelector<HTMLElement>(selector)!
export const textOf = (selector: string) => document.querySelector(selector)?.textContent?.trim()
