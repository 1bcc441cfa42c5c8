/*
 * Joins a platform's one media network to the outside: new sockets go to `answerMediaSocket`, and
 * the two fault routes ask its switches. A body that is no record gets a null fault, and a
 * platform reset clears the network.
 */
import { isRecord } from '@protocol/fields'
import { type FaultQuestion, MEDIA_FAULTS_PATH } from '@protocol/mediaSignaling'
import type { Family } from '../../platform'
import { answerMediaSocket } from './answerMediaSocket'
import { mediaNetworkOf } from './mediaNetwork'

export const mediaFamily: Family = {
  routes(api, platform) {
    const network = mediaNetworkOf(platform)
    network.sockets.on('connection', (socket) => answerMediaSocket(network, socket))

    api.get(MEDIA_FAULTS_PATH, () => ({ isArmed: network.switches.isArmed }))
    api.post(MEDIA_FAULTS_PATH, ({ body }) => ({
      fault: isRecord(body) ? network.switches.answer(body as unknown as FaultQuestion) : null,
    }))

    platform.events.on('platform.reset', () => network.clear())
  },
}
