/*
 * Follows files from the web, from text and from blobs through a fake phone to the save dialog,
 * and checks the name offered, the toast shown and the cache left behind. `phoneWithFiles`
 * supplies the plugins and a set of cached paths, while the toast spies are set anew before each
 * test. A save that reaches the cache should leave that set empty, whatever its outcome. Tests
 * that enter no phone app cover the paths without plugins.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { saveRemoteFile, saveTextFile } from '@/lib/platform/saveFiles'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'
import { toast } from '@/lib/toasts/toast'

const CLIP = 'https://files.example.com/clip.mp4'

/** A phone whose cache can be looked into, and whose person answers the save dialog with `location`. */
function phoneWithFiles(location: string, downloadFile: () => unknown = () => {}) {
  // Holds the paths that a save has claimed and not yet deleted. An empty set at the end shows
  // that the `finally` block ran with the same path.
  const cache = new Set<string>()
  const keep = ({ path }: { path: string }) => void cache.add(path)
  const phone = enterPhoneApp('ios', {
    Filesystem: {
      mkdir: () => {},
      writeFile: keep,
      // A download is given only the URI, and the fake one writes nothing, so the path counts as
      // cached once its URI is asked for.
      getUri: ({ path }: { path: string }) => {
        cache.add(path)
        return { uri: `file:///cache/${path}` }
      },
      deleteFile: ({ path }: { path: string }) => void cache.delete(path),
    },
    FileTransfer: { downloadFile },
    DownloadSave: { save: () => ({ location }) },
  })
  return { phone, cache }
}

let saved: ReturnType<typeof vi.spyOn>
let dismissed: ReturnType<typeof vi.spyOn>

beforeEach(() => {
  saved = vi.spyOn(toast, 'success').mockReturnValue(1)
  vi.spyOn(toast, 'loading').mockReturnValue('loading')
  dismissed = vi.spyOn(toast, 'dismiss').mockReturnValue('loading')
})

describe('a file of the web', () => {
  it('is saved under a name that every system takes', async () => {
    const { phone, cache } = phoneWithFiles('saved')
    await expect(saveRemoteFile(CLIP, 'Q3 (final) – café.mp4')).resolves.toEqual({ location: 'saved' })
    // Each character outside letters, digits, dot, underscore and hyphen becomes one underscore:
    // the space and bracket after `Q3` give two, the bracket, space, dash and space after `final`
    // give four, and `é` gives one.
    expect(phone.argsOf('DownloadSave.save')).toMatchObject({ name: 'Q3__final____caf_.mp4' })
    expect(saved).toHaveBeenCalledWith('Saved in Files: On My iPhone → Halvo Studio → Downloads.')
    expect([...cache]).toEqual([])
  })

  it('leaves nothing behind when the person cancels or the download breaks', async () => {
    const cancelled = phoneWithFiles('cancelled')
    await expect(saveRemoteFile(CLIP)).resolves.toEqual({ location: 'cancelled' })
    // This phone has a cache of its own, so both sets are checked together below.
    const broken = phoneWithFiles('saved', () => Promise.reject(new Error('offline')))
    await expect(saveRemoteFile(CLIP)).rejects.toThrow('offline')
    expect([...cancelled.cache, ...broken.cache]).toEqual([])
    expect(saved).not.toHaveBeenCalled()
    expect(dismissed).toHaveBeenCalledWith('loading')
  })

  it('comes over a secure connection only', async () => {
    const { phone } = phoneWithFiles('saved')
    await expect(saveRemoteFile(CLIP.replace('https', 'http'))).rejects.toThrow(
      'A secure download URL is required.',
    )
    // The protocol is checked before plugins are looked up or a cache folder is made, so a refused
    // address causes no native call.
    expect(phone.calls).toEqual([])
  })

  it('is left to the browser where the page cannot save', async () => {
    const open = vi.spyOn(window, 'open').mockReturnValue({} as Window)
    await expect(saveRemoteFile(CLIP)).resolves.toEqual({ location: 'browser' })
    expect(open).toHaveBeenCalledWith(CLIP, '_blank')
  })
})

describe('a text', () => {
  it('is written, offered and dropped', async () => {
    const { phone, cache } = phoneWithFiles('saved')
    await saveTextFile('Notes – ünïcode', `${'a'.repeat(200)}.txt`)
    expect(phone.argsOf('Filesystem.writeFile')).toMatchObject({ data: 'Notes – ünïcode', encoding: 'utf8' })
    // The name has 204 characters, and the cut keeps the last 180: 176 letters and the four of
    // `.txt`. Cutting from the front is what saves the extension.
    expect(phone.argsOf('DownloadSave.save')).toMatchObject({ name: `${'a'.repeat(176)}.txt` })
    expect([...cache]).toEqual([])
  })

  it('asks for a newer app where the phone cannot save', async () => {
    await expect(saveTextFile('Notes')).rejects.toMatchObject({
      message: 'Update the app to save this file.',
      code: 'NATIVE_SAVE_UPDATE_REQUIRED',
    })
  })
})

describe('a file that the page made', () => {
  // The blob's type decides how it travels. A PDF goes as base64 without an encoding, while CSV
  // and JSON go as UTF-8 text, the table with its byte-order mark kept.
  it.each([
    [
      'a PDF',
      new Blob([new Uint8Array([0x25, 0x50, 0xff, 0x00])], { type: 'application/pdf' }),
      { data: 'JVD/AA==' },
    ],
    [
      'a table',
      new Blob(['\uFEFFname;café'], { type: 'text/csv' }),
      { data: '\uFEFFname;café', encoding: 'utf8' },
    ],
    ['a preset', new Blob(['{}'], { type: 'application/json' }), { data: '{}', encoding: 'utf8' }],
  ])('is saved in the phone, where no download works: %s', async (_kind, file, written) => {
    const { phone, cache } = phoneWithFiles('saved')
    downloadBlob(file, 'made file.bin')
    await vi.waitFor(() => expect(saved).toHaveBeenCalled())
    const { data, encoding } = phone.argsOf('Filesystem.writeFile') as { data: string; encoding?: string }
    expect({ data, encoding }).toEqual(written)
    expect(phone.argsOf('DownloadSave.save')).toMatchObject({ name: 'made_file.bin' })
    // The success toast comes before the `finally` block deletes the file, so the cache may still
    // be full when the toast is seen.
    await vi.waitFor(() => expect([...cache]).toEqual([]))
  })

  // Without plugins the update message reaches the person as it is; a failed write shows general
  // words instead of its own `full`.
  it.each([
    [{}, 'Update the app to save this file.'],
    [
      { Filesystem: { writeFile: () => Promise.reject(new Error('full')) }, DownloadSave: {} },
      'Download not completed. Please try again.',
    ],
  ])('says so when it cannot be saved', async (plugins, words) => {
    enterPhoneApp('android', plugins)
    const failed = vi.spyOn(toast, 'error').mockReturnValue(1)
    downloadBlob(new Blob(['x']), 'x.png')
    await vi.waitFor(() => expect(failed).toHaveBeenCalledWith(words))
  })
})
