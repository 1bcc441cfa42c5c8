type BrowserFacts = Pick<Navigator, 'userAgent' | 'platform' | 'maxTouchPoints'>

const OTHER_BROWSERS = /Chrome|Chromium|CriOS|Edg|EdgiOS|FxiOS|Firefox|OPR|Opera|SamsungBrowser/

/** Whether this browser is Safari or, as every browser on iPhone and iPad, built on its engine. */
export function isSafariLike(browser: BrowserFacts | undefined = globalThis.navigator): boolean {
  if (!browser) return false
  const { userAgent, platform, maxTouchPoints } = browser
  if (/iPhone|iPad|iPod/.test(userAgent)) return true
  if (platform === 'MacIntel' && maxTouchPoints > 1) return true
  return (
    ['AppleWebKit', 'Safari', 'Version/'].every((token) => userAgent.includes(token)) &&
    !OTHER_BROWSERS.test(userAgent)
  )
}
