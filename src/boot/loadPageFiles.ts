import { isTakenSegment } from '@protocol/addressBook'
import { readStorageItem, STORAGE_KEYS } from '@/lib/platform/storage'

interface PageFiles {
  files: string[]
  pages: Record<string, number[] | undefined>
}

/** The build's list of each page's files. A development server has none. */
const list = document.querySelector('[data-page-files]')?.textContent
const [segment = '', ...rest] = location.pathname.replace(/^\/|\/$/g, '').split('/')
const isRoomLink = rest.length === 0 && segment !== '' && !isTakenSegment(segment)

// Loads the page's files now: the application finds out only when it runs which page it shows.
if (list && rest.length === 0) {
  const { files, pages } = JSON.parse(list) as PageFiles
  const page = isRoomLink ? 'studio' : segment.toLowerCase()
  const isForEvent = /^(studio|viewer)$/.test(page) && /[?&]webinar_?id=/i.test(location.search)
  const isInMeeting = readStorageItem('sessionStorage', STORAGE_KEYS.prejoinComplete) === 'true'
  const parts = [
    page,
    ...(page === 'studio' ? [isInMeeting ? 'live' : 'prejoin'] : []),
    ...(isForEvent ? ['event'] : []),
  ]
  const needed = new Set(parts.flatMap((part) => pages[part] ?? []))
  for (const number of needed) {
    const file = files[number] ?? ''
    const isStyle = file.endsWith('.css')
    const link = document.createElement('link')
    link.rel = isStyle ? 'preload' : 'modulepreload'
    link.as = isStyle ? 'style' : 'script'
    link.crossOrigin = ''
    link.href = `/${file}`
    document.head.append(link)
  }
}
