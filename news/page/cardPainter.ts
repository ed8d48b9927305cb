/**
 * Paints the opinion card into a canvas, so that it can be shared as a picture.
 * This is a separate script, because only sharing needs it.
 */
import html2canvas from 'html2canvas-pro'

// Web views before 2019 lack `Promise.allSettled`, with which html2canvas waits for images.
Promise.allSettled ??= ((promises: Iterable<unknown>) =>
  Promise.all(
    Array.from(promises, (promise) =>
      Promise.resolve(promise).then(
        (value) => ({ status: 'fulfilled', value }),
        (reason) => ({ status: 'rejected', reason }),
      ),
    ),
  )) as typeof Promise.allSettled

/**
 * Shortens the name on the card to its visible part. In right-to-left text, html2canvas doesn't paint a name that it
 * has to shorten itself.
 */
function shortenName(nameElement: HTMLElement): void {
  const characters = Array.from(nameElement.textContent)
  while (characters.length > 0 && nameElement.scrollWidth > nameElement.clientWidth) {
    characters.pop()
    nameElement.textContent = `${characters.join('')}…`
  }
  nameElement.style.textOverflow = 'clip'
}

const paintCard = (card: HTMLElement) =>
  html2canvas(card, {
    scale: 2,
    useCORS: true,
    width: card.offsetWidth,
    height: card.offsetHeight,
    logging: false,
    // The background of the page is visible behind the round corners of the card.
    backgroundColor: getComputedStyle(document.body).backgroundColor,
    onclone: (_, clonedPage) => shortenName(clonedPage.querySelector<HTMLElement>('.news_qua_top .name')!),
  })

Object.assign(window, { paintCard })
