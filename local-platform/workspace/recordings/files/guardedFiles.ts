import { extname } from 'node:path'
import type { FastifyReply } from 'fastify'
import type { Caller } from '../../../accounts/users/callers'
import { digestOf, newSecret } from '../../../ground/oneTimeSecrets'
import { notFound } from '../../../ground/refusal'
import type { Platform } from '../../../platform'
import { contentTypeOf } from '../../../services/files/fileTypes'
import { findCaller } from './videoAddress'

const TOKEN_LIFE_MS = 60_000

/** Sends a guarded file, in ranges when asked; with `saveAs` as a download. The caller has checked who asks. */
export function sendGuardedFile(
  { files }: Platform,
  reply: FastifyReply,
  key: string | undefined,
  saveAs?: string,
) {
  if (!key || !files.find(key)) throw notFound('This video is not available.')
  return reply
    .headers({
      'Content-Type': contentTypeOf(key),
      'X-Content-Type-Options': 'nosniff',
      // Every use asks again, so that a link that was switched off stops working in the browser's cache too.
      'Cache-Control': 'private, no-cache',
      ...(saveAs !== undefined && { 'Content-Disposition': dispositionOf(saveAs, extname(key)) }),
    })
    .sendFile(key, files.folder, { contentType: false, cacheControl: false })
}

function dispositionOf(title: string, ending: string): string {
  const name =
    (title
      .replace(/[^\p{L}\p{N} ._-]+/gu, ' ')
      .replace(/ +/g, ' ')
      .trim() || 'recording') + ending
  return `attachment; filename="${name.replace(/[^\w .-]/g, '_')}"; filename*=UTF-8''${encodeURIComponent(name)}`
}

/**
 * Tokens with which a browser can load a file without a sign-in. Each works once, for one record,
 * within a minute.
 */
export function createDownloadTokens(platform: Platform) {
  const open = new Map<string, { id: string; signInId: string }>()
  return {
    issue(id: string, { signIn }: Caller): string {
      const token = newSecret()
      open.set(digestOf(token), { id, signInId: signIn.id })
      platform.clock.after(TOKEN_LIFE_MS, () => open.delete(digestOf(token)))
      return token
    },
    /**
     * Returns the person who made the token. The caller must check again whether they may have the
     * file.
     */
    spend(id: string, token: string): Caller | null {
      const known = open.get(digestOf(token))
      if (known?.id !== id) return null
      open.delete(digestOf(token))
      return findCaller(platform, known.signInId)
    },
  }
}
