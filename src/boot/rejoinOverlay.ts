/*
 * Replaces the content of the root element with a notice if the browser had discarded the tab and
 * the path is a room's entry. In other cases the page stays as it is. The decision is made once,
 * when the script loads, so the root element must already be in the document.
 */
import { isRoomEntryPath } from '@protocol/addressBook'

function makeElement(tag: string, style: Partial<CSSStyleDeclaration>, text = ''): HTMLElement {
  const element = document.createElement(tag)
  Object.assign(element.style, style)
  element.textContent = text
  return element
}

/** Says at once what is going on when the browser reloads a tab that it had put to sleep during a meeting. */
function showRejoinOverlay(root: HTMLElement): void {
  const overlay = makeElement('div', {
    position: 'fixed',
    inset: '0',
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    justifyContent: 'center',
    gap: '12px',
    padding: '24px',
    background: '#020817',
    color: '#f1f5f9',
    fontFamily: 'Inter, ui-sans-serif, system-ui, sans-serif',
    textAlign: 'center',
  })
  overlay.setAttribute('role', 'status')
  // The styles are inline and need no stylesheet, but the spinner names keyframes that the page
  // has to define.
  overlay.append(
    makeElement('div', {
      width: '44px',
      height: '44px',
      marginBottom: '8px',
      boxSizing: 'border-box',
      border: '3px solid rgba(255, 255, 255, 0.15)',
      borderTopColor: '#a855f7',
      borderRadius: '50%',
      animation: 'halvo-keepalive-spin 0.9s linear infinite',
    }),
    makeElement('div', { fontSize: '18px', fontWeight: '600' }, 'Rejoining your meeting…'),
    makeElement(
      'div',
      { fontSize: '14px', color: '#94a3b8' },
      'This tab went to sleep. Reconnecting you now.',
    ),
  )
  root.replaceChildren(overlay)
}

const root = document.getElementById('root')
/**
 * TypeScript's Document type lacks this property, hence the cast. A browser without it gives
 * undefined, which counts as not asleep.
 */
const wasAsleep = (document as { wasDiscarded?: boolean }).wasDiscarded === true
if (root && wasAsleep && isRoomEntryPath(location.pathname)) showRejoinOverlay(root)
