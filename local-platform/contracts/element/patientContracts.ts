import { textOf } from '@protocol/fields'
import { normalizeSpokenName } from '@protocol/oxa/spokenNames'
import { type ContractSignature, signatureOfParty } from '@/elements/records/contract'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { USERS } from '../../accounts/users/users'
import { companyIn, isOfCompany } from '../../live/people/companies'
import type { PersonId } from '../../live/people/recognise'
import { isWithin } from '../../live/people/stays'
import { formerGuests } from '../../live/people/talks'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { RoomState } from '../../live/rooms/roomState'
import { takeOffStage } from '../../live/stage/changeStage'
import type { IsFormer } from '../../live/stage/clearForNextGuest'
import type { Platform } from '../../platform'
import { readContractData } from './contractTerms'

/**
 * Whether somebody has given a signature, perhaps in an earlier session. At a clinic's tablet, the next
 * patient may have the same id and name.
 */
function hasSigned(
  { attendance, sessionId }: RoomState,
  person: PersonId,
  { user_id: id = '', user_name: name, session_id, signed_at }: ContractSignature,
): boolean {
  const { pages = [], personKeys = [], names = [], stays = [] } = attendance[person] ?? {}
  const isSameName = (one: string) => normalizeSpokenName(one) === normalizeSpokenName(name)
  const isOfPage = pages.includes(id) || personKeys.includes(`account:${id}`)
  const wasThere = session_id !== sessionId || isWithin(stays, 'at', Date.parse(signed_at))
  return isOfPage && wasThere && names.some(isSameName)
}

/**
 * Whether somebody who isn't here has signed the contract. In a clinic that is another patient,
 * whose contracts are on stage during their own visit only.
 */
export function namesAnotherPatient({ records }: Platform, room: LiveRoom, data: unknown): boolean {
  const signature = signatureOfParty(readContractData(data), 'participant')
  if (!signature || !isClinicTelehealthAccount(records.of(USERS).get(room.ownerId))) return false
  const { state } = room
  if (!state) return true
  const company = room.isForPatients() ? companyIn(state) : undefined
  if (company)
    return !company.people.some((person) => isOfCompany(state, person) && hasSigned(state, person, signature))
  // People who are in a class together may also only watch it.
  const { user_id: id = '' } = signature
  const isAccountThere = Object.values(state.personKeys).some((keys) => keys.includes(`account:${id}`))
  return !(id in state.personKeys) && !isAccountThere
}

/**
 * Before the next guest or patient comes, takes contracts off the stage that an earlier one has
 * signed or was sent.
 */
export function clearFormerContracts(
  platform: Platform,
  room: LiveRoom,
  state: RoomState,
  isFormer: IsFormer,
) {
  const former = [...formerGuests(room)]
  const isSigned = (data: unknown) => {
    if (room.isForPatients()) return namesAnotherPatient(platform, room, data)
    const signature = signatureOfParty(readContractData(data), 'participant')
    return signature !== undefined && former.some((person) => hasSigned(state, person, signature))
  }
  for (const [scope, stage] of Object.entries(state.stages))
    for (const { id, type, data } of stage.elements) {
      if (type !== 'contract') continue
      const receiver = textOf(readContractData(data).sent_to_participant_id)
      if ((receiver && isFormer(receiver)) || isSigned(data))
        takeOffStage(room, { scope, stage }, (element) => element.id === id, { elementId: id })
    }
}
