import { createLiveRecord } from '@/lib/live/Live'
import { studioPart } from '../../state/studioPart'

/** The unread messages of all conversations, for the chat's tab. `ChatService` counts them. */
export const chatTabStateOf = studioPart(() => createLiveRecord({ unread: 0 }))
