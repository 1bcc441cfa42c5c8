import type { Namespace, Socket } from 'socket.io'
import { EVENT_SIZES, USUAL_EVENT_SIZE } from '@protocol/room/limits'
import { text } from '@/lib/language/text'
import { findExcess } from '../findExcess'
import { isDiskFull } from '../storage/database'
import type { Records } from '../storage/records'
import { effortOf } from './takeTurns'

type Listener = (...values: unknown[]) => unknown

const sizes = new Map(Object.entries(EVENT_SIZES))

/**
 * Protects all events of a namespace. Too large or too deep ones are refused, errors of listeners
 * don't end the process, and everything that a listener stores before its first `await` is one
 * transaction.
 */
export function guardEvents(namespace: Namespace, records: Pick<Records, 'lasting'>) {
  namespace.use((socket, next) => {
    socket.use(([event, ...values], pass) => {
      const largest = sizes.get(event) ?? USUAL_EVENT_SIZE
      const excess = [event, ...values].reduce<string | null>(
        (found, value) => found ?? findExcess(value, largest),
        values.length > MAX_VALUES ? 'too_large' : null,
      )
      if (excess) refuse(socket, values, { reason: excess }, text('This is too large to be sent.'))
      else pass()
    })
    catchFailures(socket, records)
    next()
  })
}

/**
 * An event usually has a payload and a callback for the answer. A few have several plain values
 * instead.
 */
const MAX_VALUES = 5

/**
 * The socket library calls listeners from the event loop, where nothing else would catch their
 * errors.
 */
function catchFailures(socket: Socket, records: Pick<Records, 'lasting'>) {
  const listen = socket.on.bind(socket)
  const effort = effortOf(socket.conn)
  socket.on = ((event: string, listener: Listener) => {
    const guarded = async (...values: unknown[]) => {
      try {
        await effort.count(() => records.lasting(() => listener(...values)))
      } catch (error) {
        // The page asks again, until there is room.
        if (isDiskFull(error)) return refuse(socket, values, { reason: 'state_unavailable', retryable: true })
        console.error(`The socket event "${event}" failed:`, error)
        const message = text('Something went wrong on the platform. Please try again.')
        refuse(socket, values, { reason: 'failed' }, message)
      }
    }
    // `off` finds the wrapped function by its `listener` property.
    return listen(event, Object.assign(guarded, { listener }))
  }) as Socket['on']
}

function refuse(
  socket: Socket,
  values: unknown[],
  { reason, ...more }: { reason: string; retryable?: boolean },
  error = '',
) {
  const answer = values.at(-1)
  const refusal = { reason, code: reason, ...more }
  if (typeof answer !== 'function') socket.emit('meeting-state:action-denied', refusal)
  else answer({ ok: false, success: false, allowed: false, ...refusal, error, message: error })
}
