/*
 * Checks that a text gets copied by whichever way the page has: a hidden field, the browser's
 * clipboard or the desktop shell. The stubs put what they copy into one shared list, so a test
 * sees both whether a text arrived and whether it arrived twice.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import {
  copyTextWithFallback,
  copyToClipboard,
  installDesktopClipboardFallback,
} from '@/lib/platform/clipboard'
import { copyWithHiddenTextArea } from '@/lib/platform/copyWithHiddenTextArea'

let copied: string[]

/** Lets the hidden field copy, or not, and notes which text was selected. */
function stubCopyCommand(isWorking: boolean): void {
  // The text is taken from the focused element, as a real copy command would, so a field that
  // never got the focus adds nothing.
  document.execCommand = vi.fn(() => {
    const field = document.activeElement
    if (isWorking && field instanceof HTMLTextAreaElement) copied.push(field.value)
    return isWorking
  })
}

const stubClipboard = (writeText?: (text: string) => Promise<void>) =>
  vi.stubGlobal('navigator', { clipboard: writeText && { writeText } })

/**
 * `push` returns the new length, which makes this answer true, as the shell does on success.
 */
const write = async (text: string) => copied.push(text) > 0
const refuse = () => Promise.reject(new Error('Not allowed'))

beforeEach(() => {
  copied = []
  stubCopyCommand(true)
})

it.each([
  ['the hidden field', () => {}],
  ['the desktop shell', () => vi.stubGlobal('halvoDesktop', { writeClipboardText: write })],
  ["the page's own clipboard", () => stubClipboard(async (text) => void copied.push(text))],
])('copies where only %s works', async (what, offer) => {
  stubCopyCommand(what === 'the hidden field')
  // The refusal must be set before `offer` runs, since the last row replaces it with a clipboard
  // that works.
  stubClipboard(refuse)
  offer()
  await expect(copyTextWithFallback('room link')).resolves.toBe(true)
  expect(copied).toEqual(['room link'])
})

// The caller gets the clipboard's own error, or the one for a missing clipboard, and not a failure
// of the fallback.
it.each([
  [refuse, 'Not allowed'],
  [undefined, 'Clipboard is unavailable'],
])('says so when nothing works', async (writeText, message) => {
  stubCopyCommand(false)
  stubClipboard(writeText)
  await expect(copyTextWithFallback('x')).resolves.toBe(false)
  await expect(copyToClipboard('x')).rejects.toThrow(message)
})

it('copies nothing for an empty text', async () => {
  await expect(copyTextWithFallback('')).resolves.toBe(false)
  expect(document.execCommand).not.toHaveBeenCalled()
})

it('copies out of an open dialog and leaves everything as it was', () => {
  document.body.innerHTML = '<div role="dialog"><input value="Halvo Studio"></div>'
  const dialog = document.querySelector('[role=dialog]')
  const input = document.querySelector('input')
  input?.focus()
  input?.setSelectionRange(2, 5)
  // Succeeds only if the field sits inside the dialog at the moment of copying.
  document.execCommand = () => dialog?.querySelector('textarea') !== null
  expect(copyWithHiddenTextArea('secret')).toBe(true)
  expect(document.querySelector('textarea')).toBeNull()
  expect(document.activeElement).toBe(input)
  expect([input?.selectionStart, input?.selectionEnd]).toEqual([2, 5])
})

it('in the desktop shell also helps writes that do not come from here', async () => {
  stubCopyCommand(false)
  stubClipboard(refuse)
  vi.stubGlobal('halvoDesktop', { writeClipboardText: write })
  // The shell must be in place by now, as installing does nothing without it. The write below is
  // then refused by the page, fails in the hidden field and ends in the shell.
  installDesktopClipboardFallback()
  await navigator.clipboard.writeText('from a library')
  expect(copied).toEqual(['from a library'])
})
