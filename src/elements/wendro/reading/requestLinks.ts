import { parseUrl } from '@/lib/links/parseUrl'
import { titleCaseWords } from './requestWords'

/** Links with and without a scheme. A host name is bounded, or one long word would take quadratic time. */
export const WENDRO_LINK_PATTERN = /https?:\/\/\S+|www\.\S+|[a-z\d.-]{1,253}\.[a-z]{2,}\S*/gi

/** Removes punctuation after a link. A bracket that closes one inside the link stays. */
const withoutSentenceEnd = (link: string) =>
  link.replace(/[),.;!\]"']{1,20}$/, (marks, at: number) =>
    marks.startsWith(')') && /\([^()]*$/.test(link.slice(0, at)) ? ')' : '',
  )

/** The first link of a text as a web address; empty when there is none, or when it carries a login. */
export function findFirstLink(words: string): string {
  const [match] = words.matchAll(WENDRO_LINK_PATTERN)
  const link = match && withoutSentenceEnd(match[0])
  const address = link ? parseUrl(/^https?:\/\//i.test(link) ? link : `https://${link}`) : null
  return address && !address.username && !address.password ? address.href : ''
}

export const findHttpsLink = (words: string): string => findFirstLink(words).replace(/^http:/, 'https:')

/** Every link of a text, once and in order. An email address holds none. */
export function listSourceLinks(words: string): string[] {
  const links = [...words.matchAll(WENDRO_LINK_PATTERN)]
    .filter(({ 0: match, index }) => words[index - 1] !== '@' && !/^[^/]*@/.test(match))
    .map(([match]) => findFirstLink(match))
  return [...new Set(links.filter(Boolean))]
}

const MEDIA_ENDINGS = [
  ['video', /\.(mp4|mov|webm)$/i],
  ['audio', /\.(mp3|wav|m4a|ogg)$/i],
  ['image', /\.(png|jpe?g|gif|webp|svg)$/i],
  ['presentation', /\.(pdf|pptx?)$/i],
] as const

/** The kind of element that shows a link's file, by its extension. */
export function mediaKindFromUrl(link: string) {
  const path = parseUrl(link)?.pathname ?? ''
  return MEDIA_ENDINGS.find(([, ending]) => ending.test(path))?.[0] ?? null
}

/** A readable name for the file behind a link: "Spring Launch" for ".../spring-launch.mp4". */
export function nameFromUrl(link: string, fallback: string): string {
  try {
    const { pathname, hostname } = new URL(link)
    const file = decodeURIComponent(pathname.split('/').findLast(Boolean) ?? hostname)
    return titleCaseWords(file.replace(/\.[a-z\d]+$/i, '').replaceAll(/[-_]+/g, ' ')) || fallback
  } catch {
    return fallback
  }
}

/** A link's host without "www."; empty for what is no link. */
export const hostLabel = (link: string): string => parseUrl(link)?.hostname.replace(/^www\./, '') ?? ''
