/** Give an element one of these classes, and it looks as if the pointer or the keyboard were on it. */
export const FORCED_HOVER = 'kit-hover'
export const FORCED_FOCUS = 'kit-focus'

const STATES = /:hover|:focus-visible/

function stateRules(sheet: CSSStyleSheet): string[] {
  try {
    return Array.from(sheet.cssRules, (rule) => rule.cssText).filter((text) => STATES.test(text))
  } catch {
    // A sheet of another site keeps its rules to itself.
    return []
  }
}

/** Shows hover and focus in a still picture: repeats the page's rules with classes in place of the states. */
export function installForcedStates(): () => void {
  const text = Array.from(document.styleSheets).flatMap(stateRules).join('\n')
  const forced = new CSSStyleSheet()
  forced.replaceSync(
    text.replaceAll(':focus-visible', `.${FORCED_FOCUS}`).replaceAll(':hover', `.${FORCED_HOVER}`),
  )
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, forced]
  return () => {
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((sheet) => sheet !== forced)
  }
}
