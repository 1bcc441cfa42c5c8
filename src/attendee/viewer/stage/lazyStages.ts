import { preloadablePage } from '@/lib/lazy/lazyPage'

/** The two pictures that an attendee may get. Each brings much code that the other does not need. */
export const channelStage = preloadablePage(() => import('./ChannelStage'))
export const streamStage = preloadablePage(() => import('../stream/StreamStage'))
