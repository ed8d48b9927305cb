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

const paintCard = (card: HTMLElement) =>
  html2canvas(card, { scale: 2, useCORS: true, width: card.offsetWidth, height: card.offsetHeight, logging: false })

Object.assign(window, { paintCard })
