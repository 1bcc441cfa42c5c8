/*
 * Renders the one campaign dialog that its caller has open. CampaignDialogs looks up the title,
 * description and size by the kind of the dialog and draws the frame, and DialogBody chooses what
 * goes inside by the same kind. Neither holds the state: the caller passes the dialog in, and
 * `open` replaces it with another one or, given null, closes it. Closing by the frame, by Cancel
 * or after a deletion first goes through askToLeave, while a step from one dialog to the next
 * calls `open` directly.
 */
import type { ReactNode } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/components/ui/Dialog'
import { askToLeave } from '@/lib/guards/waysOut'
import { text, useTranslation } from '@/lib/language/translate'
import { CampaignTemplates } from './list/CampaignTemplates'
import type { CampaignActions } from './list/useCampaigns'
import { type Campaign, campaignIdOf, campaignTitleOf } from './record/campaign'
import { CampaignAttribution, CampaignSharing } from './share-links/campaignTools'
import { CampaignCreatedStep } from './wizard/CampaignCreatedStep'
import { CampaignSetupWizard } from './wizard/CampaignSetupWizard'

/** The one dialog that is open. */
export type CampaignDialog =
  | { kind: 'create' | 'templates' }
  | { kind: 'created' | 'edit' | 'share' | 'attribution' | 'delete'; campaign: Campaign }

/**
 * Shared by the three kinds that belong to the wizard. The texts are kept untranslated here, since
 * a module constant is built once and cannot call a hook; CampaignDialogs passes them to `t` when
 * it renders.
 */
const WIZARD = {
  title: text('Create Event Campaign'),
  description: text(
    'Build this campaign step by step. Pick a starting point, shape the event landing page, and launch with confidence.',
  ),
  size: 'flex h-216 max-w-5xl flex-col overflow-hidden',
}

/**
 * Needs an entry for each kind of CampaignDialog, because CampaignDialogs reads
 * FRAMES[dialog.kind] without a fallback. `created` replaces the whole size string, so it loses
 * the fixed height of the wizard as well as its width.
 */
const FRAMES = {
  create: WIZARD,
  created: { ...WIZARD, size: 'max-w-3xl' },
  edit: { ...WIZARD, title: text('Edit Event Campaign') },
  templates: {
    title: text('Campaign Templates'),
    description: text('Start from a proven campaign structure instead of beginning from scratch.'),
    size: 'max-w-3xl',
  },
  share: {
    title: text('Share Campaign Links'),
    description: text('Create and manage share links for this campaign.'),
    size: 'max-w-5xl',
  },
  attribution: {
    title: text('Campaign Attribution'),
    description: text('Configure attribution and partner tracking for this campaign.'),
    size: 'max-w-5xl',
  },
  delete: {
    title: text('Delete campaign?'),
    description: text("Are you sure you want to delete '{value}'? This cannot be undone."),
    size: 'max-w-md',
  },
}

interface CampaignDialogsProps {
  dialog: CampaignDialog
  /**
   * Null closes the dialog; any other value takes the place of the one that is open.
   */
  open: (dialog: CampaignDialog | null) => void
  campaigns: readonly Campaign[]
  templates: readonly Campaign[]
  brandKits: readonly AnyRecord[]
  actions: CampaignActions
}

/**
 * Takes the same props as CampaignDialogs and returns the content below the header. The switch has
 * no default, so a new kind needs a case here as well as a frame, or its dialog would have no
 * body.
 */
function DialogBody({
  dialog,
  open,
  campaigns,
  templates,
  brandKits,
  actions,
}: CampaignDialogsProps): ReactNode {
  const t = useTranslation()
  // The state is cleared inside the callback, so the dialog stays open for as long as askToLeave
  // has not called it.
  const close = () => void askToLeave(() => open(null))
  // Creating and editing differ in two things here: the campaign to start from, null for a new
  // one, and the action that saves. Of that action just `run` and `isBusy` are needed, so either
  // one fits. `opened` is handed on from the wizard to the action unchanged.
  const wizard = (event: Campaign | null, save: Pick<CampaignActions['update'], 'run' | 'isBusy'>) => (
    <CampaignSetupWizard
      event={event}
      brandKits={brandKits}
      isSubmitting={save.isBusy}
      onSubmit={(form, opened) => void save.run(form, opened)}
      onCancel={close}
    />
  )
  switch (dialog.kind) {
    case 'create':
      return wizard(null, actions.create)
    case 'edit':
      // An editor can outlive its campaign. If the id of the campaign in it equals `deletedId`,
      // there is no record left to update, so saving creates a campaign from what the form holds;
      // with any other id it updates the stored one.
      return wizard(
        dialog.campaign,
        campaignIdOf(dialog.campaign) === actions.deletedId ? actions.create : actions.update,
      )
    case 'created':
      // The next dialog gets the campaign that the step hands back. These moves skip askToLeave,
      // unlike `onClose`.
      return (
        <CampaignCreatedStep
          event={dialog.campaign}
          onClose={close}
          onCreateAnother={() => open({ kind: 'create' })}
          onShare={(campaign) => open({ kind: 'share', campaign })}
          onEdit={(campaign) => open({ kind: 'edit', campaign })}
        />
      )
    case 'templates':
      return (
        <CampaignTemplates templates={templates} campaigns={campaigns} actions={actions} onUsed={close} />
      )
    case 'share':
      return <CampaignSharing campaign={dialog.campaign} allEvents={campaigns} />
    case 'attribution':
      return <CampaignAttribution eventId={campaignIdOf(dialog.campaign)} />
    case 'delete':
      // The note on the session appears just for a campaign with a linked one. Confirm is disabled
      // while a removal runs, so a second click cannot start another, and the dialog closes only
      // if `run` resolves to a truthy value; otherwise it stays open for another try.
      return (
        <>
          {dialog.campaign.linked_meeting_id && (
            <p className="text-sm text-muted-foreground">
              {t('Its session and everybody who registered stay under Sessions.')}
            </p>
          )}
          <p className="text-sm text-muted-foreground">
            {t(
              'Its share links go, too, with the sales that they have brought. If you still owe partners a share of these, export the leaderboard first.',
            )}
          </p>
          <DialogFooter>
            <Button variant="outline" onClick={close}>
              {t('Cancel')}
            </Button>
            <Button
              variant="destructive"
              disabled={actions.remove.isBusy}
              onClick={() => void actions.remove.run(dialog.campaign).then((isDone) => isDone && close())}
            >
              {t('Confirm Delete')}
            </Button>
          </DialogFooter>
        </>
      )
  }
}

/** The dialogs of the campaigns screen. A click beside the wizard does not close it: what was typed would be lost. */
export function CampaignDialogs(props: CampaignDialogsProps) {
  const t = useTranslation()
  const { dialog, open } = props
  const { title, description, size } = FRAMES[dialog.kind]
  // Decides two things: clicks outside are ignored for these kinds, and their description is left
  // to screen readers on small screens.
  const isWizard = ['create', 'created', 'edit'].includes(dialog.kind)
  // `open` is fixed because this component is mounted just while there is a dialog, so a change
  // can only mean closing. The key on the body remounts it when the kind changes: without it,
  // going from `create` straight to `edit` would keep the same wizard with the state of the first.
  return (
    <Dialog open onOpenChange={() => void askToLeave(() => open(null))}>
      <DialogContent className={size} onInteractOutside={(event) => isWizard && event.preventDefault()}>
        <DialogHeader>
          <DialogTitle>{t(title)}</DialogTitle>
          <DialogDescription className={isWizard ? 'max-sm:sr-only' : undefined}>
            {t(description, { value: 'campaign' in dialog ? campaignTitleOf(dialog.campaign) : '' })}
          </DialogDescription>
        </DialogHeader>
        <DialogBody key={dialog.kind} {...props} />
      </DialogContent>
    </Dialog>
  )
}
