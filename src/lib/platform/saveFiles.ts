import { text, translate } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'
import { getNativePlatform, isNativeApp } from '@/lib/platform/device'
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

/** Without an encoding, the phone reads `data` as base64. */
interface FileContent {
  data: string
  encoding?: 'utf8'
}

const FilesystemPlugin = registerNativePlugin<{
  methods: {
    mkdir: (folder: CacheFile & { recursive: boolean }) => void
    writeFile: (file: CacheFile & FileContent & { recursive: boolean }) => void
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

async function saveContent(content: FileContent, fileName: string): Promise<SaveOutcome> {
  if (!['Filesystem', 'DownloadSave'].every(isNativePluginAvailable)) {
    throw Object.assign(new Error(text('Update the app to save this file.')), {
      code: NATIVE_SAVE_UPDATE_REQUIRED,
    })
  }
  const name = safeNameOf(fileName)
  const { file } = newCacheFile(name)
  try {
    await FilesystemPlugin.writeFile({ ...file, ...content, recursive: true })
    const { uri } = await FilesystemPlugin.getUri(file)
    return await offerFile(uri, name)
  } finally {
    await dropCacheFile(file)
  }
}

/** Saves a text as a file of the phone. */
export const saveTextFile = (content: string, fileName = 'summary.txt'): Promise<SaveOutcome> =>
  saveContent({ data: content, encoding: 'utf8' }, fileName)

function toBase64(file: Blob): Promise<string> {
  const reader = new FileReader()
  return new Promise((resolve, reject) => {
    reader.addEventListener('load', () => resolve((reader.result as string).replace(/^[^,]*,/, '')))
    reader.addEventListener('error', () => reject(reader.error ?? new Error('The file could not be read.')))
    reader.readAsDataURL(file)
  })
}

async function readContent(file: Blob): Promise<FileContent> {
  if (!/^text\/|[/+](?:json|xml)\b|charset=utf-8/.test(file.type)) return { data: await toBase64(file) }
  // Keeps the byte-order mark at the start, which spreadsheets need.
  const decoder = new TextDecoder('utf-8', { ignoreBOM: true })
  return { data: decoder.decode(await file.arrayBuffer()), encoding: 'utf8' }
}

/** Saves a file that the page made as a file of the phone. */
export async function saveMadeFile(file: Blob, fileName: string): Promise<SaveOutcome> {
  return saveContent(await readContent(file), fileName)
}
