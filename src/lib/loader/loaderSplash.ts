import { LOADER_SPLASH_ID } from './loaderClock'
import { LOADER_STATUS_TEXT } from './loaderCopy'
import { LOADER_SCENES } from './loaderScenes'

/**
 * What the root element holds before the application's first render. It carries all pictures; the boot script keeps
 * one and marks the splash with its index, and until then none shows.
 */
export const renderLoaderSplash = (): string =>
  [
    `<div id="${LOADER_SPLASH_ID}" class="sl sl--screen sl--enter" data-sl-tone="dark">`,
    ...LOADER_SCENES.map(({ id, picture }) => `<div class="sl-scene" data-sl-scene="${id}">${picture}</div>`),
    '<div class="sl-words">',
    '<span class="sl-sr" role="status"></span>',
    '<p class="sl-copy sl-copy--still" aria-hidden="true"></p>',
    `<p class="sl-detail" aria-hidden="true">${LOADER_STATUS_TEXT}</p>`,
    '<div class="sl-rail" aria-hidden="true"></div>',
    '</div></div>',
  ].join('')
