import { queryOf } from '@/lib/api/answers'
import { createPageUrl } from '@/lib/links/pageUrl'
import { buildStudioUrl } from '@/lib/links/studioUrl'

/** Where an older setup link leads: to the Viewer when it asks to join, else to the Studio. */
export function setupTarget(query: URLSearchParams): string {
  const read = (name: string) => query.get(name) || undefined
  if (read('join') === 'true')
    return (
      createPageUrl('Viewer') +
      queryOf({ room: read('room') ?? read('roomId') ?? read('meeting'), name: read('name') })
    )
  return buildStudioUrl({
    roomId: read('roomId'),
    roomSlug: read('room'),
    guest: read('guest') === 'true',
    type: read('type'),
    name: read('name'),
    eventName: read('eventName'),
    template: read('template'),
  })
}
