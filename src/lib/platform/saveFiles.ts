import { recordOf } from '@protocol/fields'
import { text, translate } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'
import { getNativePlatform, isNativeApp } from '@/lib/platform/device'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { isNativePluginAvailable, registerNativePlugin } from '@/lib/platform/nativePlugins'
import { openExternalLink, openLinkInNewWindow } from '@/lib/platform/openLinks'
import { toast } from '@/lib/toasts/toast'

/** Where a file went: "saved" by the person, "cancelled", or "browser" when the browser took it over. */
export interface SaveOutcome {
  location: string
  [field: string]: unknown
}

interface CacheFile {
  path: string
  directory: 'CACHE'
}

const FilesystemPlugin = registerNativePlugin<{
  methods: {
    mkdir: (folder: CacheFile & { recursive: boolean }) => void
    writeFile: (file: CacheFile & { data: string; encoding: 'utf8'; recursive: boolean }) => void
    getUri: (file: CacheFile) => { uri: string }
    deleteFile: (file: CacheFile) => void
  }
}>('Filesystem')

const FileTransferPlugin = registerNativePlugin<{
  methods: { downloadFile: (file: { url: string; path: string }) => void }
}>('FileTransfer')

const DownloadSavePlugin = registerNativePlugin<{
  methods: { save: (file: { uri: string; name: string }) => SaveOutcome }
}>('DownloadSave')

const MAX_NAME_LENGTH = 180

const safeNameOf = (fileName: string): string =>
  fileName.replace(/[^A-Za-z0-9._-]/g, '_').slice(-MAX_NAME_LENGTH)

/** A place of its own for each save, so that two files of one name never meet. */
function newCacheFile(name: string): { folder: CacheFile; file: CacheFile } {
  const folder = `halvo-downloads/${crypto.randomUUID()}`
  return {
    folder: { path: folder, directory: 'CACHE' },
    file: { path: `${folder}/${name}`, directory: 'CACHE' },
  }
}

async function offerFile(uri: string, name: string): Promise<SaveOutcome> {
  const outcome = await DownloadSavePlugin.save({ uri, name })
  if (outcome.location === 'saved') {
    toast.success(
      getNativePlatform() === 'ios'
        ? translate('Saved in Files: On My iPhone → Halvo Studio → Downloads.')
        : translate('Saved in Downloads → Halvo Studio.'),
    )
  }
  return outcome
}

const dropCacheFile = (file: CacheFile): Promise<void> => FilesystemPlugin.deleteFile(file).catch(() => {})

async function handToBrowser(url: string): Promise<SaveOutcome> {
  const isOpened = isNativeApp() ? await openExternalLink(url) : openLinkInNewWindow(url)
  if (!isOpened) throw new Error(text('Could not open the download.'))
  return { location: 'browser' }
}

/** Saves a file of the web into the phone's own files; where that is not possible the browser downloads it. */
export async function saveRemoteFile(address: string, fileName = 'download'): Promise<SaveOutcome> {
  const url = parseUrl(address, window.location.href)
  if (url?.protocol !== 'https:') throw new Error(text('A secure download URL is required.'))
  if (!['FileTransfer', 'Filesystem', 'DownloadSave'].every(isNativePluginAvailable))
    return handToBrowser(url.href)

  const name = safeNameOf(fileName)
  const { folder, file } = newCacheFile(name)
  await FilesystemPlugin.mkdir({ ...folder, recursive: true })
  const { uri } = await FilesystemPlugin.getUri(file)
  const loading = toast.loading(translate('Downloading…'))
  try {
    await FileTransferPlugin.downloadFile({ url: url.href, path: uri })
    toast.dismiss(loading)
    return await offerFile(uri, name)
  } finally {
    toast.dismiss(loading)
    await dropCacheFile(file)
  }
}

/** The phone app is too old to save files; the message tells the person what to do. */
const NATIVE_SAVE_UPDATE_REQUIRED = 'NATIVE_SAVE_UPDATE_REQUIRED'

/** Saves a text as a file of the phone. */
export async function saveTextFile(content: string, fileName = 'summary.txt'): Promise<SaveOutcome> {
  if (!['Filesystem', 'DownloadSave'].every(isNativePluginAvailable)) {
    throw Object.assign(new Error(text('Update the app to save this file.')), {
      code: NATIVE_SAVE_UPDATE_REQUIRED,
    })
  }
  const name = safeNameOf(fileName)
  const { file } = newCacheFile(name)
  try {
    await FilesystemPlugin.writeFile({ ...file, data: content, encoding: 'utf8', recursive: true })
    const { uri } = await FilesystemPlugin.getUri(file)
    return await offerFile(uri, name)
  } finally {
    await dropCacheFile(file)
  }
}

/** Hands a text that the page made to the person as a file, and says so when the phone could not save it. */
export async function downloadText(content: string, fileName: string, type = 'text/plain'): Promise<void> {
  if (!isNativeApp()) return downloadBlob(new Blob([content], { type: `${type};charset=utf-8` }), fileName)
  try {
    await saveTextFile(content, fileName)
  } catch (error) {
    const needsUpdate = recordOf(error).code === NATIVE_SAVE_UPDATE_REQUIRED
    toast.error(
      needsUpdate
        ? translate('Update the app to save this file.')
        : translate('Download not completed. Please try again.'),
    )
  }
}
