/** The engine's icons as SVG texts. Most have the colour of the surrounding text. */

const arrowSvg = (transform: string) =>
  '<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24">' +
  `<path transform="${transform}" fill="currentColor" stroke="#FFFFFF" stroke-width="1.2" stroke-linejoin="round" ` +
  'd="M13 5.2 20.2 12 13 18.8v-4.3H4.4a.8.8 0 0 1-.8-.8v-3.4a.8.8 0 0 1 .8-.8H13z"/></svg>'

/** Marks for the open and the close of a finished trade. The chart replaces "currentColor". */
export const webchart_svg_arrow_right = arrowSvg('')
export const webchart_svg_arrow_left = arrowSvg('rotate(180 12 12)')

export const webchart_loading_svg =
  '<svg xmlns="http://www.w3.org/2000/svg" width="22" height="22" viewBox="0 0 22 22" fill="none">' +
  '<circle cx="11" cy="11" r="8.5" stroke="#D7D7D9" stroke-opacity=".45" stroke-width="2.5"/>' +
  '<path fill="var(--primary-color)" d="M11 1.25A9.75 9.75 0 0 1 20.75 11a1.25 1.25 0 0 1-2.5 0A7.25 7.25 0 0 0 11 3.75a1.25 1.25 0 0 1 0-2.5z"/></svg>'

/** Icon of the button that scrolls to the newest bar. */
export const webchart_toNew_svg =
  '<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24">' +
  '<path transform="rotate(-135 12 12)" fill="none" stroke="currentColor" stroke-width="1.8" stroke-linecap="round" ' +
  'stroke-linejoin="round" d="M10.6 7v6.6h6.6M5.1 12.1l7 7"/></svg>'

export const webchart_full_svg =
  '<svg xmlns="http://www.w3.org/2000/svg" width="28" height="28" viewBox="0 0 28 28">' +
  '<path fill="none" stroke="currentColor" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round" ' +
  'd="M16.5 7H21v4.5M11.5 21H7v-4.5M21 7l-5.5 5.5M7 21l5.5-5.5"/></svg>'

/** Icon of the button that toggles full screen: a phone with an arrow around it. */
export const webchart_toggleFull_svg =
  '<svg xmlns="http://www.w3.org/2000/svg" width="41" height="41" viewBox="0 0 41 41">' +
  '<g fill="none" stroke="currentColor" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round">' +
  '<rect x="10.5" y="11.5" width="10" height="18" rx="2.2"/><path d="M24 14.5a5 5 0 0 1 4.5 5V22.5m-2.6-2.4 2.6 2.6 2.6-2.6"/></g></svg>'

/** Icon with scissors. */
export const webchart_tailor_svg =
  '<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24">' +
  '<g fill="none" stroke="#8A8F99" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round">' +
  '<circle cx="6.5" cy="6.5" r="2.7"/><circle cx="6.5" cy="17.5" r="2.7"/><path d="M8.8 8 20 17.2M8.8 16 20 6.8"/></g></svg>'

/** Icon of the button that resets the price axis. */
export const yaxis_reset_svg =
  '<svg xmlns="http://www.w3.org/2000/svg" width="32" height="32" viewBox="0 0 1024 1024">' +
  '<g fill="none" stroke="currentColor" stroke-width="64" stroke-linecap="round" stroke-linejoin="round">' +
  '<path d="M320 224h384"/><path d="M320 800h384"/><path d="M512 336v352"/><path d="M408 440l104-104 104 104M408 584l104 104 104-104"/></g></svg>'
