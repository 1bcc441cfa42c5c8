import { textOf } from '@protocol/fields'
import { signatureOfParty } from '@/elements/records/contract'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { USERS } from '../../accounts/users/users'
import { areOfTwoAppointments, isOfVisit } from '../../live/clinic/currentVisit'
import { personKeysOf } from '../../live/people/personKey'
import { isOfFormerGuest } from '../../live/people/talks'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import { takeOffStage } from '../../live/stage/changeStage'
import type { Platform } from '../../platform'
import { readContractData } from './contractTerms'

/**
 * Whether somebody who isn't here has signed the contract. In a clinic that is another patient,
 * whose contracts are on stage during their own visit only.
 */
export function namesAnotherPatient({ records }: Platform, room: LiveRoom, data: unknown): boolean {
  const signature = signatureOfParty(readContractData(data), 'participant')
  if (!signature || !isClinicTelehealthAccount(records.of(USERS).get(room.ownerId))) return false
  const { user_id: signerId = '', user_name: name } = signature
  const { personKeys = {}, attendance = {}, currentVisit, talks } = room.state ?? {}
  // At a clinic's tablet, the next patient may have the same name.
  if (areOfTwoAppointments(attendance[signerId]?.appointmentId, currentVisit?.appointmentId)) return true
  const isAccount = !(signerId in personKeys)
  const keys = isAccount ? personKeysOf({ participantId: '', accountUserId: signerId }) : personKeys[signerId]
  const present = room.isForPatients() ? (currentVisit ?? talks?.at(-1)) : undefined
  if (present) return !isOfVisit(present, keys ?? [], name)
  return !Object.values(personKeys).some((known) => known.some((key) => keys?.includes(key)))
}

/**
 * Before the next guest or patient comes, takes contracts off the stage that an earlier one has
 * signed or was sent.
 */
export function clearFormerContracts(platform: Platform, room: LiveRoom) {
  const { personKeys = {}, currentVisit } = room.state ?? {}
  const isFormer = (id: string, name: string) =>
    currentVisit ? !isOfVisit(currentVisit, personKeys[id] ?? [], name) : isOfFormerGuest(room, id, name)
  const hasSigned = (data: unknown) => {
    if (currentVisit) return namesAnotherPatient(platform, room, data)
    const { user_id: signerId, user_name: name = '' } =
      signatureOfParty(readContractData(data), 'participant') ?? {}
    return !!signerId && isFormer(signerId, name)
  }
  for (const [scope, stage] of Object.entries(room.state?.stages ?? {}))
    for (const { id, type, data } of stage.elements) {
      if (type !== 'contract') continue
      const { sent_to_participant_id: receiver, sent_to_name: name } = readContractData(data)
      const wasSentTo = !!receiver && isFormer(textOf(receiver), textOf(name))
      if (wasSentTo || hasSigned(data))
        takeOffStage(room, { scope, stage }, (element) => element.id === id, { elementId: id })
    }
}
