/** Paints an element into a canvas. The opinion page loads this beside its own script, since only sharing needs it. */
import html2canvas from 'html2canvas-pro'

// Web views before 2019 lack this, and the painter waits for its images with it.
Promise.allSettled ??= ((promises: Iterable<unknown>) =>
  Promise.all(
    Array.from(promises, (promise) =>
      Promise.resolve(promise).then(
        (value) => ({ status: 'fulfilled', value }),
        (reason) => ({ status: 'rejected', reason }),
      ),
    ),
  )) as typeof Promise.allSettled

/** The painter loses a name that it must shorten itself where reading begins on the right. */
function shortenName(name: HTMLElement): void {
  const characters = Array.from(name.textContent)
  while (characters.length > 0 && name.scrollWidth > name.clientWidth) {
    characters.pop()
    name.textContent = `${characters.join('')}…`
  }
  name.style.textOverflow = 'clip'
}

const paintCard = (card: HTMLElement) =>
  html2canvas(card, {
    scale: 2,
    useCORS: true,
    width: card.offsetWidth,
    height: card.offsetHeight,
    logging: false,
    // The card's corners are round: behind them lies the page.
    backgroundColor: getComputedStyle(document.body).backgroundColor,
    onclone: (_, copy) => shortenName(copy.querySelector<HTMLElement>('.news_qua_top .name')!),
  })

Object.assign(window, { paintCard })
