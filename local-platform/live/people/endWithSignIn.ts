import { listOf, textOf } from '@protocol/fields'
import { SIGN_INS } from '../../accounts/users/signIns'
import type { LivePlatform } from '../live'
import { runsRoom } from '../rooms/roles'
import type { Giver } from '../rooms/roomState'
import { changeHost } from './changeHost'
import { leaveRoom } from './leaveRoom'
import type { PersonKey } from './personKey'
import { standingOfAccount } from './standingOfAccount'
import { withdrawGiven } from './withdrawLostStanding'

/**
 * Puts people out of the room when their sign-in ends, for example after a new password. A thief
 * must not go on listening.
 */
export function endWithSignIn(live: LivePlatform) {
  const { events, records } = live.platform
  const putOut = (signInIds: readonly unknown[], isMeant: (keys: readonly PersonKey[]) => boolean) => {
    const ended = new Set(signInIds)
    for (const room of live.rooms.all()) {
      const watching = [...room.audience.seats.values()].map(({ participant }) => participant)
      for (const participant of [...room.participants.values(), ...watching])
        if (
          ended.has(participant.signInId) &&
          isMeant(room.state?.personKeys[participant.person.participantId] ?? [])
        )
          leaveRoom(live, room, participant, 'left')
    }
  }
  const roomsWith = (userId: string) =>
    live.rooms.all().filter(({ state }) => state && Object.values(state.identities).includes(userId))
  /**
   * Has the media and the whiteboard check again who may use them. A thief may do so in the name of
   * a page that stays.
   */
  const review = (userId: string) => {
    for (const room of roomsWith(userId)) room.changed()
  }
  /**
   * A thief may have made a page without an account the host. This gives the room back to its own
   * people.
   */
  const takeRoomsBack = (userId: string) => {
    for (const room of roomsWith(userId)) {
      const { state } = room
      if (!state || !standingOfAccount(live, room, userId) || room.participantOf(state.hostId)?.standing)
        continue
      state.isHostChosen = false
      const own = [...room.participants.values()].filter(
        (participant) => participant.standing && runsRoom(state, participant),
      )
      // If none of them is there, the room has no host until the first one comes.
      changeHost(room, own.find(({ standing }) => standing === 'owner') ?? own[0] ?? null)
    }
  }
  const withdrawGivenBy = (
    signInIds: readonly unknown[],
    isMeant: (keys: readonly PersonKey[]) => boolean,
  ) => {
    const isThiefs = ({ signInId, personKeys }: Giver) => signInIds.includes(signInId) && isMeant(personKeys)
    for (const room of live.rooms.all()) withdrawGiven(room, isThiefs)
  }
  events.on('sign-in.ended', ({ ownerId, data }) => {
    putOut(listOf(data.signInIds), () => true)
    review(ownerId)
    if (data.reason !== 'revoked') return
    takeRoomsBack(ownerId)
    withdrawGivenBy(listOf(data.signInIds), () => true)
  })

  // The meeting goes on in the browser in which the password was changed.
  events.on('sign-in.renewed', ({ ownerId, data }) => {
    review(ownerId)
    takeRoomsBack(ownerId)
    const { renewedIn } = records.of(SIGN_INS).need(textOf(data.signInId))
    if (!renewedIn) return
    const isElsewhere = (keys: readonly PersonKey[]) => !keys.includes(`device:${renewedIn}`)
    putOut([data.signInId], isElsewhere)
    withdrawGivenBy([data.signInId], isElsewhere)
  })
}
