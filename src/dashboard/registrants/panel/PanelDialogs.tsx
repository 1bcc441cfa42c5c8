/*
 * Renders the dialog that the shared view state names, or nothing when it names none. Submitted
 * forms go through the panel's actions to the runner, whose busy flag and report come back into
 * the open form, so a failure can be read where it happened.
 */
import { useLive } from '@/lib/live/useLive'
import {
  AddRegistrantDialog,
  MessageRegistrantsDialog,
  RegistrantNoteDialog,
} from '../dialogs/registrantDialogs'
import { JoinLinkDialog } from '../join-link/JoinLinkDialog'
import { emailKeyOf } from '../model/registrant'
import type { PanelActions } from './panelActions'

/** The one dialog that is open above the panel. */
export function PanelDialogs({ actions, isOver }: { actions: PanelActions; isOver: boolean }) {
  const { runner, view } = actions
  const dialog = useLive(view, (state) => state.dialog)
  const { isBusy, report } = useLive(runner.state)
  // The runner clears `report` when an action starts, so an old error disappears on the next
  // attempt.
  const form = { busy: isBusy, error: report?.text, onClose: actions.close }
  const refetch = () => void runner.refetch()
  if (!dialog) return null
  if (dialog.kind === 'add')
    return <AddRegistrantDialog {...form} isOver={isOver} onSubmit={(person) => void actions.add(person)} />
  if (dialog.kind === 'message') {
    const { emails } = dialog
    return (
      <MessageRegistrantsDialog
        {...form}
        count={emails.length}
        onSubmit={(words) => void actions.message(emails, words)}
      />
    )
  }
  // The kinds handled above carry no registrant; those that are left do.
  const { registrant } = dialog
  if (dialog.kind === 'note') {
    return (
      <RegistrantNoteDialog
        {...form}
        registrant={registrant}
        onSubmit={(note) => void actions.onOne(registrant).saveNote(note)}
      />
    )
  }
  // The key remounts the dialog for another person, so no link state carries over.
  return (
    <JoinLinkDialog
      key={emailKeyOf(registrant)}
      webinarId={runner.webinarId}
      registrant={registrant}
      initialJoinUrl={dialog.blockedUrl}
      clipboardBlocked={dialog.blockedUrl !== undefined}
      onCopied={() => view.patch({ copiedEmail: emailKeyOf(registrant) })}
      onRefused={refetch}
      onEmailed={refetch}
      onClose={actions.close}
    />
  )
}
