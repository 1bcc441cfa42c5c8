import { isBuiltin } from 'node:module'

/**
 * An import in the form that the rules need. Paths are relative to the project. Libraries have
 * their name instead.
 */
export interface Import {
  readonly from: string
  readonly to: string
  readonly isLibrary: boolean
  /** `import('…')`: only loaded when it is needed. */
  readonly isLazy: boolean
  /** `import type`: removed by the build. */
  readonly isTypeOnly: boolean
}

/**
 * Plain functions and tables, without React and requests. All code may import them, including the
 * local platform.
 */
const LEAVES = [
  'src/realtime/room/records',
  'src/realtime/speech',
  'src/realtime/settings',
  'src/stage/rules',
  'src/elements/records',
  'src/elements/wendro/reading',
  'src/public/model',
  'src/contracts/core/document',
]

/**
 * From the lowest layer up. A layer may import itself and the ones before it. Folders of `src` that
 * aren't listed are features.
 */
const LAYERS = [
  ['protocol'],
  ['src/lib'],
  ['src/components'],
  ['src/realtime'],
  ['src/entry', 'src/stage'],
  ['features'],
  ['src/app', 'src/boot', 'src/kit', 'src/pages', 'src/main', 'src/pages.config'],
]

/** The Viewer and the recorder mount these without the Studio. */
export const APART_FROM_STUDIO = ['stage', 'elements', 'assistant', 'audience', 'attendee', 'compositor'].map(
  (folder) => `src/${folder}`,
)

/** Libraries that one folder wraps for everybody. */
const WRAPPED = [
  { library: /^(radix-ui|@radix-ui\/|cmdk|vaul)/, home: 'src/components/ui' },
  { library: /^agora-/, home: 'src/realtime/media/vendor' },
]

/** Whether a file or module lies in one of the folders. */
export const isIn = (path: string, ...folders: string[]): boolean =>
  folders.some((folder) => `${path.replace(/\.tsx?$/, '')}/`.startsWith(`${folder}/`))

const isLeaf = (path: string) => isIn(path, ...LEAVES)
/** Tests and what only they use. */
export const isTestCode = (path: string) => /\.test\.tsx?$|\/testing\//.test(path)

function layerOf(path: string): number {
  const layer = LAYERS.findIndex((folders) => isIn(path, ...folders))
  return layer >= 0 ? layer : LAYERS.findIndex(([name]) => name === 'features')
}

/** A screen of a higher layer may be opened lazily; the Studio and the page frame may not. */
const isPage = (path: string) => isIn(path, 'src/studio') || layerOf(path) === LAYERS.length - 1

function judgeLibrary({ from, to }: Import): string | null {
  const wrapped = WRAPPED.find(({ library }) => library.test(to))
  if (wrapped && !isIn(from, wrapped.home)) return `only ${wrapped.home} imports this library`
  if (isTestCode(from)) return null
  if (isIn(from, 'protocol')) return 'protocol imports nothing'
  if (isIn(from, 'src') && isBuiltin(to)) return 'pages run in a browser'
  if (isLeaf(from) && /^(react|@tanstack\/)/.test(to)) return 'a leaf folder holds no React'
  return null
}

function judgePage({ from, to, isLazy, isTypeOnly }: Import): string | null {
  if (isIn(to, 'src/lib/api/exchange') && !isIn(from, 'src/lib/api'))
    return 'ask the API through requestJson or apiRequest'
  if (!isIn(to, 'src', 'protocol'))
    return isTestCode(from) || to.endsWith('?raw') ? null : 'pages run in a browser'
  if (isIn(from, ...APART_FROM_STUDIO) && isIn(to, 'src/studio')) return 'this is mounted without the Studio'
  if (isLeaf(from)) {
    const isBelow = isLeaf(to) || isIn(to, 'protocol', 'src/lib') || isTestCode(from)
    return isBelow || (isTypeOnly && layerOf(to) <= layerOf(from))
      ? null
      : 'a leaf folder imports only protocol, lib and other leaves'
  }
  if (layerOf(to) <= layerOf(from)) return null
  if (isIn(from, 'protocol', 'src/lib'))
    return 'protocol and lib are the ground: they import nothing above them'
  if (isLeaf(to) || (isLazy && !isPage(to))) return null
  return 'imports go one way: protocol ← lib ← components ← realtime ← entry, stage ← features ← pages'
}

/** Why an import is forbidden; null when it is fine. */
export function judgeImport(one: Import): string | null {
  if (one.isLibrary) return judgeLibrary(one)
  if (isIn(one.from, 'src', 'protocol')) return judgePage(one)
  const reachesIntoPages = isIn(one.from, 'local-platform') && isIn(one.to, 'src') && !isTestCode(one.from)
  return reachesIntoPages && !isLeaf(one.to) && !isIn(one.to, 'src/lib')
    ? 'the local platform imports from src only leaf folders and plain helpers of lib'
    : null
}
