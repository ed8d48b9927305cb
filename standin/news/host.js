/** The mock host app around a news page: logs and handles the page's messages, and sends live prices. */
const languages =
  'English,简体中文,繁體中文,Русский,Français,한국어,日本語,ไทย,العربية,Italiano,Tiếng Việt,Español,简体中文 (2),Indonesia,Melayu,Português,Türkçe'

const frame = document.querySelector('iframe')
const preview = document.querySelector('dialog')
const pageSelect = document.querySelector('#page')
const optionSelects = ['langId', 'dark', 'colors'].map((id) => document.getElementById(id))
optionSelects[0].append(...languages.split(',').map((name, id) => new Option(name, id)))

const themeSelect = document.querySelector('#dark')
themeSelect.value = new URLSearchParams(location.search).get('dark') ?? '0'

let fontLevel = 2

function openPage() {
  const query = new URLSearchParams(optionSelects.map(({ id, value }) => [id, value]))
  query.set('fontLevel', fontLevel)
  frame.contentWindow.location.replace(`${pageSelect.value}?${query}`)
}

for (const select of [pageSelect, ...optionSelects]) select.addEventListener('change', openPage)
preview.addEventListener('click', () => preview.close())

/** The mock phone calls this function when its theme changes, as it does on the chart page. */
window.updateData = (text) => {
  const { dark } = JSON.parse(text)
  if (dark === undefined) return
  themeSelect.value = dark
  openPage()
}

function showPicture(address) {
  preview.firstElementChild.src = new URL(address, frame.contentWindow.location.href)
  preview.showModal()
}

const messageHandlers = {
  pageOver: () => frame.contentWindow.getKlineData(barHistory),
  PreviewImg: ({ imgList, index }) => showPicture(imgList[index]),
  shearAnalyst: ({ shearUrl }) => showPicture(shearUrl),
  collectionNews: (message) => frame.contentWindow.collectInfor(message),
  fontSizeNews: () => {
    fontLevel = (fontLevel % 6) + 1
    frame.contentWindow.setSize(fontLevel)
  },
}

window.addEventListener('message', ({ data, origin }) => {
  if (origin !== location.origin || !data.type) return
  const logText = `${data.type} ${data.text}`
  document.querySelector('summary').textContent = logText.slice(0, 200)
  const entry = document.createElement('li')
  entry.textContent = logText.slice(0, 1000)
  document.querySelector('ol').prepend(entry)
  messageHandlers[data.type]?.(JSON.parse(data.text))
})

/**
 * Changes the price of a symbol at random, and returns a tick with the new price. On average the price rises, so that the
 * sample opinion reaches its target after a while.
 */
function createTick(symbol) {
  const tick = 10 ** -symbol.precision
  symbol.close += Math.round((Math.random() - 0.42) * 16) * tick
  const change = symbol.close - symbol.dayBefore
  const fields = new Array(21).fill('')
  fields[0] = symbol.stockId
  fields[2] = (symbol.close - 2 * tick).toFixed(symbol.precision)
  fields[3] = (symbol.close + 2 * tick).toFixed(symbol.precision)
  fields[5] = symbol.close.toFixed(symbol.precision)
  fields[10] = change.toFixed(symbol.precision)
  fields[11] = (change / symbol.dayBefore).toFixed(6)
  fields[16] = symbol.symbol === 'HLDN' ? 6 : 1
  return fields.join(',')
}

let barHistory

fetch('symbols.json')
  .then((response) => response.json())
  .then((symbols) => {
    const { euro } = symbols
    const bars = Array.from({ length: 60 }, (_, n) => euro.close + (Math.sin(n / 6) - Math.sin(59 / 6)) * 0.0011)
    const now = Math.floor(Date.now() / 1000)
    barHistory = { precision: euro.precision, t: bars.map((_, n) => now - (60 - n) * 900), c: bars, h: bars }
    openPage()
    setInterval(() => {
      for (const symbol of Object.values(symbols)) frame.contentWindow.initMessageData?.(createTick(symbol))
    }, 900)
  })
