/*
 * Brings the splash that is already in the page to life while the application loads: it keeps one
 * scene, applies the host's colors, translates the texts and changes the line as time passes. All
 * of it starts once, when the script loads. If the lookbehind probe fails, a notice takes the
 * place of the words, and neither translation nor rotation begins. The splash is removed on
 * recorder pages, and also when painting throws, so that no half-painted one stays.
 */
import { isCustomDomainHost } from '@/lib/links/isCustomDomainHost'
import {
  keepPageTime,
  LOADER_SCENE_STORAGE_KEY,
  LOADER_SPLASH_ID,
  loaderLineIndex,
  msToNextLoaderLine,
} from '@/lib/loader/loaderClock'
import { toLoaderColors, type LoaderColors } from '@/lib/loader/loaderColors'
import { LOADER_LINES, LOADER_STATUS_TEXT } from '@/lib/loader/loaderCopy'
import { readStorageItem, STORAGE_KEYS, writeStorageItem } from '@/lib/platform/storage'
import { chooseSplashLocale, SPLASH_WORDS, type SplashWords } from './splashLanguage'

const TOO_OLD = 'This browser is too old for this page. Update it, or open the link on another device.'
const TOO_OLD_WORDS: SplashWords = {
  es: {
    [TOO_OLD]:
      'Este navegador es demasiado antiguo para esta página. Actualízalo o abre el enlace en otro dispositivo.',
  },
  'pt-BR': {
    [TOO_OLD]:
      'Este navegador é antigo demais para esta página. Atualize-o ou abra o link em outro dispositivo.',
  },
}

/** The next scene after the one shown last time, so that a person who reloads sees another. */
function pickScene(): number {
  const stored = readStorageItem('localStorage', LOADER_SCENE_STORAGE_KEY) ?? ''
  const count = LOADER_LINES.length
  // The stored text may be missing, damaged or beyond the present number of scenes. With five
  // scenes, '2' leads to 3 and '4' to (4 + 1) % 5 = 0, while '5' or 'abc' leads to a random one.
  const isKnown = /^\d+$/.test(stored) && Number(stored) < count
  const scene = isKnown ? (Number(stored) + 1) % count : Math.floor(Math.random() * count)
  writeStorageItem('localStorage', LOADER_SCENE_STORAGE_KEY, String(scene))
  return scene
}

function readBrandColors(): LoaderColors | null {
  try {
    // The brand is cached per host name in lower case. A missing entry is parsed as 'null' and
    // ends as null, and broken JSON ends the same way through the catch.
    const cached: unknown = JSON.parse(
      readStorageItem('sessionStorage', STORAGE_KEYS.whiteLabelPrefix + location.hostname.toLowerCase()) ??
        'null',
    )
    const brand = cached as { isWhiteLabeled?: unknown; colors?: unknown } | null
    return brand?.isWhiteLabeled ? toLoaderColors(brand.colors) : null
  } catch {
    return null
  }
}

function applyBrand(splash: HTMLElement): void {
  // markOwnerPage sets this attribute, so it has to run before this script. Such a page stays
  // neutral even if colors are cached; a custom domain is neutral only until its colors are.
  const isOwnerPage = document.documentElement.hasAttribute('data-boot-owner-page')
  if (!isOwnerPage && !isCustomDomainHost()) return
  const colors = isOwnerPage ? null : readBrandColors()
  if (!colors) {
    splash.dataset.slBrand = 'neutral'
    return
  }
  splash.style.setProperty('--sl-primary', colors.primary)
  splash.style.setProperty('--sl-accent', colors.accent)
}

/**
 * The browser's list may be absent or empty, and then its single language counts. The result
 * depends on the table passed in, so the notice and the splash texts can end up in different
 * languages.
 */
const chooseLocale = (words: SplashWords): string =>
  chooseSplashLocale(
    readStorageItem('localStorage', STORAGE_KEYS.interfaceLocale),
    navigator.languages?.length ? navigator.languages : [navigator.language],
    words,
  )

function chooseTranslator(): (sentence: string) => string {
  const locale = chooseLocale(SPLASH_WORDS)
  const words = SPLASH_WORDS[locale]
  // Leaves the chosen table on the window too, under the same locale. English sentences are the
  // keys, so a sentence whose wording changes is shown in English until its key changes as well.
  if (words) Object.assign(window, { __halvoLoaderWords: { locale, words } })
  return (sentence) => words?.[sentence] ?? sentence
}

/** Shows the line of the moment, and the next ones until the application has taken the splash's place. */
function rotateLines(splash: HTMLElement, lines: readonly string[]): void {
  const showLine = (previous: Element | null): void => {
    // This ends the chain of timers: once the splash has left the document, no further one is set.
    if (!previous || !splash.isConnected) return
    // A shallow clone copies the attributes but not the text, which is set anew on the next line.
    const line = previous.cloneNode() as Element
    // The index comes from the page's clock and not from a counter, so a timer that fires late
    // still shows the line that is due.
    line.textContent = lines[loaderLineIndex(performance.now(), lines.length)] ?? ''
    previous.replaceWith(line)
    setTimeout(() => {
      // A new element plays the entry animation; only the first line stands still.
      line.classList.remove('sl-copy--still')
      showLine(line)
    }, msToNextLoaderLine(performance.now()))
  }
  showLine(splash.querySelector('.sl-copy'))
}

/**
 * The application's scripts use lookbehind patterns. An iPhone before iOS 16.4 can't parse them,
 * and would show the splash for ever.
 */
function canReadScripts(): boolean {
  try {
    // The pattern has to be a string. As a literal it would fail when this script is parsed,
    // before the try could catch anything.
    return new RegExp('(?<=a)b').test('ab')
  } catch {
    return false
  }
}

function tellTooOld(splash: HTMLElement): void {
  const message = document.createElement('p')
  message.setAttribute('role', 'alert')
  message.style.cssText = 'max-width:22rem;margin:0;padding:1rem;font-size:1rem;line-height:1.5'
  // English has no table here, so it falls back to the constant. A browser set to pt-PT gets the
  // pt-BR text.
  message.textContent = TOO_OLD_WORDS[chooseLocale(TOO_OLD_WORDS)]?.[TOO_OLD] ?? TOO_OLD
  splash.querySelector('.sl-words')?.replaceWith(message)
}

function paintSplash(splash: HTMLElement): void {
  const scene = pickScene()
  // The index picks both the picture and its lines, so the pictures must stand in the order of
  // LOADER_LINES. The node list is static, so removing pictures doesn't shift the indexes.
  splash.querySelectorAll('.sl-scene').forEach((picture, index) => {
    if (index !== scene) picture.remove()
  })
  splash.dataset.slPick = String(scene)
  keepPageTime(splash)
  applyBrand(splash)
  if (!canReadScripts()) return tellTooOld(splash)

  const say = chooseTranslator()
  const detail = splash.querySelector('.sl-detail')
  if (detail) detail.textContent = say(LOADER_STATUS_TEXT)
  // Screen readers announce a text that arrives, not one that was there from the start.
  setTimeout(() => {
    // The splash may have gone during the wait.
    const status = splash.isConnected && splash.querySelector('[role=status]')
    if (status) status.textContent = say(LOADER_STATUS_TEXT)
  }, 600)
  rotateLines(splash, (LOADER_LINES[scene] ?? []).map(say))
}

const splash = document.getElementById(LOADER_SPLASH_ID)
/**
 * The value must end after true: "?recorder=true&a=1" matches, "?recorder=trueish" doesn't.
 */
const isRecorder = /[?&]recorder=true(&|$)/.test(location.search)
if (splash && isRecorder) splash.remove()
else if (splash) {
  try {
    paintSplash(splash)
  } catch {
    splash.remove()
  }
}
