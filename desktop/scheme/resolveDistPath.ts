import { realpathSync, statSync } from 'node:fs'
import { extname, isAbsolute, join, relative, sep } from 'node:path'
import { DESKTOP_APP_HOST, parseUrl } from '../policies/addresses'

/**
 * The file of the build for an address with the app's scheme. Null if the request must fail.
 * Routes of the application and invalid addresses get the index page, but missing assets never do.
 */
export function resolveDistPath(distDir: string, requestUrl: string): string | null {
  const indexPage = join(distDir, 'index.html')
  const path = decodePath(requestUrl)
  if (path === null || path === '/') return indexPage
  const file = join(distDir, path)
  if (!isInside(distDir, file) || extname(file) === '') return indexPage
  if (isFileOfBuild(distDir, file)) return file
  return path.startsWith('/assets/') || path === '/favicon.ico' ? null : indexPage
}

function decodePath(requestUrl: string): string | null {
  const url = parseUrl(requestUrl)
  if (url?.host !== DESKTOP_APP_HOST) return null
  try {
    return decodeURIComponent(url.pathname) || '/'
  } catch {
    return null
  }
}

function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/** A link inside the build that leads out of it counts as missing, and so does a path that no file can have. */
function isFileOfBuild(distDir: string, file: string): boolean {
  try {
    return statSync(file).isFile() && isInside(realpathSync(distDir), realpathSync(file))
  } catch {
    return false
  }
}
