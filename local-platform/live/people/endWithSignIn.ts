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

/** Whose sign-in is ended, as by a new password, is out of the room at once: a thief must not listen on. */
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
  /** Whoever knew the password may hear by the media or see the board of a page that stays: these look who may. */
  const review = (userId: string) => {
    for (const room of roomsWith(userId)) room.changed()
  }
  /** Whoever knew the password may have handed the room to a page without an account: its own people have it back. */
  const takeRoomsBack = (userId: string) => {
    for (const room of roomsWith(userId)) {
      const { state } = room
      if (!state || !standingOfAccount(live, room, userId) || room.placeOf(state.hostId)?.standing) continue
      state.isHostChosen = false
      const own = [...room.participants.values()].filter(
        (participant) => participant.standing && runsRoom(state, participant),
      )
      // Without one of them the place stays empty: whoever of them comes first takes it.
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
