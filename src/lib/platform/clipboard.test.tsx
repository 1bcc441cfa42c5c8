import { beforeEach, describe, expect, it, vi } from 'vitest'
import {
  copyTextWithFallback,
  copyToClipboard,
  installDesktopClipboardFallback,
} from '@/lib/platform/clipboard'
import { copyWithHiddenTextArea } from '@/lib/platform/copyWithHiddenTextArea'

let copied: string[]

/** Lets the hidden field copy, or not, and notes which text was selected. */
function stubCopyCommand(isWorking: boolean): void {
  document.execCommand = vi.fn(() => {
    const field = document.activeElement
    if (isWorking && field instanceof HTMLTextAreaElement) copied.push(field.value)
    return isWorking
  })
}

const stubClipboard = (writeText?: (text: string) => Promise<void>) =>
  vi.stubGlobal('navigator', { clipboard: writeText && { writeText } })

const refuse = () => Promise.reject(new Error('Not allowed'))

beforeEach(() => {
  copied = []
  stubCopyCommand(true)
})

describe('copyToClipboard', () => {
  it('resolves to true, also when only the hidden field works', async () => {
    stubClipboard(refuse)
    await expect(copyToClipboard('room link')).resolves.toBe(true)
    stubClipboard()
    await expect(copyToClipboard(42)).resolves.toBe(true)
    expect(copied).toEqual(['room link', '42'])
  })

  it('asks the desktop shell before it gives up', async () => {
    stubCopyCommand(false)
    stubClipboard(refuse)
    vi.stubGlobal('halvoDesktop', { writeClipboardText: async () => true })
    await expect(copyToClipboard('x')).resolves.toBe(true)
  })

  it.each([
    [refuse, 'Not allowed'],
    [undefined, 'Clipboard is unavailable'],
  ])('rejects when nothing works', async (writeText, message) => {
    stubCopyCommand(false)
    stubClipboard(writeText)
    await expect(copyToClipboard('x')).rejects.toThrow(message)
    await expect(copyTextWithFallback('x')).resolves.toBe(false)
  })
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
  document.execCommand = () => dialog?.querySelector('textarea') !== null
  expect(copyWithHiddenTextArea('secret')).toBe(true)
  expect(document.querySelector('textarea')).toBeNull()
  expect(document.activeElement).toBe(input)
  expect([input?.selectionStart, input?.selectionEnd]).toEqual([2, 5])
})

it('in the desktop shell also helps writes that do not come from here', async () => {
  stubClipboard(refuse)
  vi.stubGlobal('halvoDesktop', { writeClipboardText: async (text: string) => copied.push(text) > 0 })
  installDesktopClipboardFallback()
  await navigator.clipboard.writeText('from a library')
  expect(copied).toEqual(['from a library'])
})
