import { createLive } from '@/lib/live/Live'
import { studioPart } from '../../state/studioPart'

/** Whether a clinic visit's call is confirmed. While it is "off", nothing is captured or sent. */
export const captureHealthOf = studioPart(() => createLive<'fine' | 'slow' | 'off'>('fine'))
