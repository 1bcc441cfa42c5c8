/*
 * Keeps the window strip in step with the states that the main process sends. The newest state is
 * stored, so one that comes too early is applied once the document is ready, and later ones are
 * applied on arrival. Clicks go the other way as action names, and the strip changes its look only
 * when a new state comes back.
 */
import {
  CHROME_ACTION_CHANNEL,
  CHROME_STATE_CHANNEL,
  type ChromeState,
  type ChromeZoomState,
} from '@protocol/desktopChannels'
import type { BridgeHost } from './BridgeHost'
import { whenDocumentReady } from './whenDocumentReady'

const findButton = (action: string) => document.querySelector<HTMLButtonElement>(`[data-action="${action}"]`)

function label(button: HTMLElement | null, text: string, tooltip = text): void {
  button?.setAttribute('aria-label', text)
  if (button) button.title = tooltip
}

/** Brings the strip's page to life; the page itself has no script. */
export function installChromeStrip({ ipcRenderer, system }: BridgeHost): void {
  // A state can arrive before the page is there to show it.
  let lastState: ChromeState | null = null
  let isReady = false
  ipcRenderer.on(CHROME_STATE_CHANNEL, (_event, state: ChromeState) => {
    lastState = state
    if (isReady) applyState(state)
  })
  whenDocumentReady(() => {
    isReady = true
    document.documentElement.dataset.platform = system.platform
    const modifier = system.platform === 'darwin' ? '⌘' : 'Ctrl+'
    label(findButton('zoom-out'), 'Zoom out', `Zoom out (${modifier}−)`)
    label(findButton('zoom-reset'), 'Actual size', `Actual size (${modifier}0)`)
    label(findButton('zoom-in'), 'Zoom in', `Zoom in (${modifier}+)`)
    for (const button of document.querySelectorAll<HTMLButtonElement>('[data-action]')) {
      // Takes the button out of the Tab order; the next line keeps a mouse press from moving the
      // focus to it.
      button.tabIndex = -1
      button.addEventListener('mousedown', (event) => event.preventDefault())
      button.addEventListener('click', () => ipcRenderer.send(CHROME_ACTION_CHANNEL, button.dataset.action))
    }
    if (lastState) applyState(lastState)
  })
}

function applyState({ maximized, focused, tint, tone, zoom }: ChromeState): void {
  const root = document.documentElement
  root.toggleAttribute('data-maximized', maximized)
  root.toggleAttribute('data-focused', focused)
  // A state without a tone or tint leaves the earlier one in place.
  if (tone) root.dataset.tone = tone
  if (tint) root.style.setProperty('--tint', tint)
  label(findButton('toggle-maximize'), maximized ? 'Restore' : 'Maximize')
  // A state without a usable zoom still updates the rest of the strip.
  if (Number.isFinite(zoom?.factor)) showZoom(zoom)
}

function showZoom({ factor, min, max }: ChromeZoomState): void {
  const [zoomOut, reset, zoomIn] = ['zoom-out', 'zoom-reset', 'zoom-in'].map(findButton)
  if (!zoomOut || !reset || !zoomIn) return
  zoomOut.disabled = factor <= min
  zoomIn.disabled = factor >= max
  const percent = Math.round(factor * 100)
  const shown = reset.dataset.percent
  // A state also arrives for other changes, such as focus. Without this check, each one would
  // replace the number and lose its class.
  if (shown === String(percent)) return
  reset.dataset.percent = String(percent)
  reset.setAttribute('aria-label', `Zoom ${percent}%, reset to actual size`)
  const number = document.createElement('span')
  number.textContent = `${percent}%`
  // From 100 to 110 the number is marked 'rose', and from 150 to 75 'fell'. The first number gets
  // no class.
  if (shown !== undefined) number.className = percent > Number(shown) ? 'rose' : 'fell'
  reset.replaceChildren(number)
}
