import { posix } from 'node:path'
import type { Import } from './importRules'

const IMPORTS =
  /^(?:import|export)(?<type> type)? [^'";=]*?from ['"](?<named>[^'"]+)|^import ['"](?<bare>[^'"]+)|(?<typeOf>typeof )?\bimport\(\s*['"`](?<lazy>[^'"`]+)/gm
/**
 * Finds comments at the start of a line or after a blank, because they may be inside an import or
 * contain one.
 */
const COMMENTS = /(?<=^|\s)(?:\/\/.*|\/\*[\s*][^]*?\*\/)/gm

/** A source text as far as it is code. */
export const withoutComments = (source: string): string => source.replace(COMMENTS, '')

function resolve(from: string, name: string): string | null {
  if (name.startsWith('@/')) return posix.join('src', name.slice('@/'.length))
  if (name.startsWith('@protocol/')) return posix.normalize(name.slice('@'.length))
  return name.startsWith('.') ? posix.join(posix.dirname(from), name) : null
}

/** The imports of a source file, whether they are written with an alias or as a relative path. */
export function readImports(from: string, source: string): Import[] {
  return [...withoutComments(source).matchAll(IMPORTS)].map(({ groups = {} }) => {
    const name = groups.named ?? groups.bare ?? groups.lazy ?? ''
    const path = resolve(from, name)
    return {
      from,
      to: path ?? name,
      isLibrary: path === null,
      isLazy: groups.lazy !== undefined,
      isTypeOnly: groups.type !== undefined || groups.typeOf !== undefined,
    }
  })
}
