import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { join, normalize, sep } from 'node:path'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { type BuildSettings, withPageSettings } from '@protocol/buildSettings'
import { inlineScriptsOf, pageHeaders } from '@protocol/contentPolicy'
import { noteShared } from '../http/limitUnfinished'
import { openFilePacker, openPagePacker } from './packTexts'
import type { PageSource } from './pageSource'

/**
 * Addresses that can only be files. If one is missing, the answer must be 404: this is how a page
 * notices a newer build.
 */
const FILE_ADDRESS = /^\/(assets|fonts|static)\/|\.(js|css|json|map|png|ico|svg|wasm|woff2|webmanifest)$/

/**
 * Files in this folder have a hash in their name, so browsers may keep them forever. They check all
 * others again.
 */
const LASTING_FILES = join(sep, 'assets', sep)

interface WebPages {
  pages: PageSource
  origin: () => string
  settings: () => BuildSettings
}

/** Serves the web application: its files, and the index page for every address that a page may have. */
export function serveWebPages(app: FastifyInstance, { pages, origin, settings }: WebPages) {
  const answerFile = openFileAnswers()
  const packPage = openPagePacker()
  const answerPage = async (request: FastifyRequest, reply: FastifyReply) => {
    const pathname = request.url.split('?', 1)[0] ?? '/'
    const file = pages.folder && (await fileInFolder(pages.folder, pathname))
    if (pages.folder && file) return answerFile(request, reply, pages.folder, file)
    if (FILE_ADDRESS.test(pathname)) return reply.code(404).send({ message: 'There is no such file.' })
    // Sessions, files and links belong to one address, so the other name of this machine leads there.
    if (request.hostname === 'localhost') return reply.redirect(origin() + request.url)
    const html = await pages.indexPage(request.url)
    if (html === null) {
      return reply
        .code(503)
        .type('text/plain')
        .send('The web application has not been built yet: run "npm start".')
    }
    const page = withPageSettings(html, settings())
    const packed = await packPage(page, request.headers['accept-encoding'])
    if (packed) noteShared(reply.raw)
    return reply
      .headers({ ...packed?.headers })
      .headers(
        pageHeaders({
          pathname,
          inlineScriptHashes: inlineScriptsOf(page).map(hashOfScript),
          apiOrigin: origin(),
        }),
      )
      .header('Cache-Control', 'no-cache')
      .type('text/html; charset=utf-8')
      .send(packed?.content ?? page)
  }
  app.route({ method: ['GET', 'HEAD'], url: '/', handler: answerPage })
  app.route({ method: ['GET', 'HEAD'], url: '/*', handler: answerPage })
}

/** Answers with the files of a build. */
function openFileAnswers() {
  const packFile = openFilePacker()
  return async (request: FastifyRequest, reply: FastifyReply, folder: string, file: string) => {
    const isLasting = file.startsWith(LASTING_FILES)
    void reply.headers({
      'Cache-Control': isLasting ? 'public, max-age=31536000, immutable' : 'no-cache',
      'X-Content-Type-Options': 'nosniff',
      // Sandboxed frames have no origin, and a browser loads a font for them only with this leave.
      ...(file.endsWith('.woff2') && { 'Access-Control-Allow-Origin': '*' }),
    })
    const packed = isLasting && (await packFile(join(folder, file), request.headers['accept-encoding']))
    if (!packed) return reply.sendFile(file, folder, { cacheControl: false })
    noteShared(reply.raw)
    return reply.headers(packed.headers).send(packed.content)
  }
}

export const hashOfScript = (script: string) =>
  `sha256-${createHash('sha256').update(script).digest('base64')}`

async function fileInFolder(folder: string, pathname: string): Promise<string | null> {
  let path: string
  try {
    path = normalize(decodeURIComponent(pathname))
  } catch {
    return null
  }
  if (path === sep || path === '/index.html' || path.includes('\0') || path.includes('..')) return null
  const found = await stat(join(folder, path)).catch(() => null)
  return found?.isFile() ? path : null
}
