import type { StageElement } from '@protocol/room/records'
import { signatureOfParty } from '@/elements/records/contract'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, translate } from '@/lib/language/translate'
import type { Studio } from '../state/Studio'

/**
 * Asks before a contract goes on stage that was signed by somebody who isn't there. Everybody would
 * read the signer's name, while the host may only want the next client to sign the same terms.
 */
export async function askToShowSigner(studio: Studio, { data }: StageElement): Promise<boolean> {
  const signature = signatureOfParty(data, 'participant')
  if (!signature) return true
  const { user_id: signerId, user_name: name } = signature
  const present = Object.values(studio.room.get().snapshot?.participants ?? {})
  const isSigner = (person: (typeof present)[number]) =>
    person.name === name || (!!signerId && [person.participantId, person.accountUserId].includes(signerId))
  if (present.some(isSigner)) return true
  return confirmDialog({
    title: translate('{name} has signed this contract. Show it here?', { name }),
    description: text(
      'Everybody on this stage sees the name and the signature. To have somebody else sign the same terms, choose “Duplicate” in its menu, and show the copy.',
    ),
    confirmLabel: text('Show contract'),
    cancelLabel: text('Cancel'),
    tone: 'warning',
    icon: 'warning',
  })
}
