/*
 * Edits what follows a paid order: the confirmation that buyers see and, if automations are on, a
 * list of actions and a welcome card. Nothing here keeps state of its own; each part reads
 * editor.draft and writes back through patch or patchGroup, in the groups confirmation and
 * automationConfig. The order of the actions array carries meaning, so turning an action on
 * appends it, while editing its settings replaces it in place.
 */
import { textOf } from '@protocol/fields'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { WEB_ADDRESS_HINT } from '@/lib/forms/fieldChecks'
import { text, useTranslation } from '@/lib/language/translate'
import {
  BLANK_ONBOARDING_MESSAGE,
  type OnboardingMessage,
  type PostPurchaseAction,
} from '../../records/selling/checkout'
import { resolvePlayableVideo } from '../../records/selling/resolvePlayableVideo'
import { AUTOMATION_ACTION_TYPES } from '../../selling/automationKinds'
import { sanitizeRedirectUrl } from '../../selling/sanitizeRedirectUrl'
import { EditorSection, NumberField, SettingToggleRow } from '../shared/controls'
import {
  INVALID_DOWNLOAD_URL,
  isBrokenLink,
  patchEntry,
  type StepProps,
  UNPLAYABLE_VIDEO,
} from './checkoutDraft'

/** No room can carry these out, so they are listed only for a checkout that has them already. */
const NOT_OFFERED = ['upsell_offer', 'crm_tag', 'send_dm']

/**
 * The text settings of each action type. Each name is the key under which the typed text is stored
 * in the action's config, so renaming one would orphan what is already saved. A type without an
 * entry, such as deliver_digital, gets no text fields.
 */
const SETTINGS: Record<
  string,
  readonly { name: string; label: string; placeholder?: string; help?: string }[]
> = {
  send_email: [
    { name: 'subject', label: text('Subject') },
    { name: 'customMessage', label: text('Message') },
    { name: 'companyName', label: text('Company name') },
  ],
  move_to_breakout: [
    {
      name: 'roomName',
      label: text('Breakout room'),
      placeholder: text('Breakout room name, e.g. Premium Onboarding'),
      help: text(
        'The buyer moves there if they are in your room when they pay and a breakout room with this name is open.',
      ),
    },
  ],
  play_video: [
    {
      name: 'videoUrl',
      label: text('Video'),
      placeholder: text('Video link (YouTube, Vimeo or a video file)'),
    },
    { name: 'videoTitle', label: text('Title'), placeholder: text('Video title (optional)') },
  ],
}

/**
 * Not every action has settings. The empty:hidden part removes the block for those that have none,
 * which would otherwise leave a margin and a bit of border under the switch.
 */
const INDENTED = 'mb-2 ml-3.5 flex flex-col gap-3 border-l pl-4 empty:hidden'

function ActionSettings({
  action: { type, config },
  set,
}: {
  action: PostPurchaseAction
  set: (fields: object) => void
}) {
  const t = useTranslation()
  return (
    <div className={INDENTED}>
      {SETTINGS[type]?.map(({ name, label, placeholder = '', help = '' }) => {
        // The config is a loose record whose keys may be absent, so each value is turned into text
        // before it reaches the field.
        const value = textOf(config[name])
        // Only the video link is checked, and only once something is typed: an empty field shows
        // no error. The typed text is stored either way, so a half-written link is not lost.
        const error = name === 'videoUrl' && value && !resolvePlayableVideo(value) && t(UNPLAYABLE_VIDEO)
        return (
          <TextField
            key={name}
            label={t(label)}
            placeholder={t(placeholder)}
            help={t(help)}
            error={error}
            value={value}
            onChange={(typed) => set({ [name]: typed })}
          />
        )
      })}
      {type === 'deliver_digital' && (
        <SettingToggleRow
          label={t('Email the links too')}
          checked={config.sendEmail === true}
          onCheckedChange={(sendEmail) => set({ sendEmail })}
        />
      )}
    </div>
  )
}

function Actions({ editor: { draft, patchGroup } }: StepProps) {
  const t = useTranslation()
  const { actions } = draft.automationConfig
  // The actions share their group with the welcome card, so only the actions key is passed. The
  // array itself is replaced as a whole, which means callers must hand over the full list.
  const setAll = (changed: PostPurchaseAction[]) => patchGroup('automationConfig', { actions: changed })
  // Rows follow the fixed order of the known types, so their place on screen does not tell the
  // order in which the actions run. An action of a type that is not known here gets no row, but it
  // stays in the array through each change.
  return [...AUTOMATION_ACTION_TYPES].map(([type, { label }]) => {
    // If the draft lacks this type, the index is -1 and actions[-1] is undefined, which the lines
    // below read as switched off.
    const at = actions.findIndex((action) => action.type === type)
    const action = actions[at]
    const isOffered = !NOT_OFFERED.includes(type)
    // An action that is not offered disappears from the list as soon as it is turned off, and it
    // cannot be turned on again from here.
    if (!action && !isOffered) return null
    // Leaves out each entry of this type, so turning it off also removes duplicates. Turning it on
    // adds it at the end with an empty config: from [email, video], switching email off and on
    // gives [video, email], and the old email settings are gone.
    const others = actions.filter((other) => other.type !== type)
    return (
      <div key={type} className="flex flex-col gap-3">
        <SettingToggleRow
          label={t(label)}
          description={isOffered ? undefined : t('This action cannot run in a room.')}
          checked={Boolean(action)}
          onCheckedChange={(isOn) => setAll(isOn ? [...others, { type, enabled: true, config: {} }] : others)}
        />
        {action && (
          <ActionSettings
            action={action}
            set={(fields) => setAll(patchEntry(actions, at, { config: { ...action.config, ...fields } }))}
          />
        )}
      </div>
    )
  })
}

function WelcomeCard({ editor: { draft, patchGroup } }: StepProps) {
  const t = useTranslation()
  // Null means that there is no card; no separate flag exists. Turning the card off therefore
  // discards its texts, and turning it on starts from the blank message.
  const card = draft.automationConfig.onboardingMessage
  const setCard = (onboardingMessage: OnboardingMessage | null) =>
    patchGroup('automationConfig', { onboardingMessage })
  // Gives a text field both its value and its handler for one key of the card, so the four fields
  // below cannot mix up their keys.
  const bind = (name: keyof OnboardingMessage) => ({
    value: card?.[name] ?? '',
    // The order of the spreads matters: blanks first, then the card, then the typed key. A card
    // with only the title "Hi" that gets the message "Yo" keeps "Hi", and the keys it lacks are
    // filled from the blank message.
    onChange: (value: string) => setCard({ ...BLANK_ONBOARDING_MESSAGE, ...card, [name]: value }),
  })
  return (
    <>
      <SettingToggleRow
        label={t('Show a welcome card')}
        checked={Boolean(card)}
        onCheckedChange={(isOn) => setCard(isOn ? BLANK_ONBOARDING_MESSAGE : null)}
      />
      {card && (
        <div className={INDENTED}>
          <TextField label={t('Title')} placeholder={t('Welcome to Premium!')} {...bind('title')} />
          <TextField label={t('Message')} placeholder={t("Here's your next step...")} {...bind('message')} />
          <TextField label={t('Button Text')} {...bind('actionButton')} />
          <TextField
            label={t('Button link')}
            placeholder="https://..."
            inputMode="url"
            error={card.actionUrl && !sanitizeRedirectUrl(card.actionUrl) && t(WEB_ADDRESS_HINT)}
            {...bind('actionUrl')}
          />
        </div>
      )}
    </>
  )
}

function Confirmation({ editor: { draft, patchGroup } }: StepProps) {
  const t = useTranslation()
  const { confirmation } = draft
  // Links are stored as typed, even while their field shows an error. The delay field is disabled
  // as long as no page is given, but its number stays in the draft and is there again once a page
  // is typed.
  const { redirectUrl, redirectDelay, downloadUrl } = confirmation
  const set = (fields: Partial<typeof confirmation>) => patchGroup('confirmation', fields)
  return (
    <EditorSection title={t('Confirmation')} description={t('Buyers see this once their order is paid.')}>
      <TextField label={t('Heading')} value={confirmation.heading} onChange={(heading) => set({ heading })} />
      <TextAreaField
        rows={2}
        label={t('Message')}
        value={confirmation.message}
        onChange={(message) => set({ message })}
      />
      <TextField
        label={t('Download for every buyer')}
        placeholder="https://..."
        inputMode="url"
        error={isBrokenLink(downloadUrl) && t(INVALID_DOWNLOAD_URL)}
        value={downloadUrl}
        onChange={(typed) => set({ downloadUrl: typed })}
      />
      <div className="grid grid-cols-[1fr_7rem] gap-4">
        <TextField
          label={t('Page to open next')}
          placeholder="https://..."
          inputMode="url"
          error={redirectUrl && !sanitizeRedirectUrl(redirectUrl) && t(WEB_ADDRESS_HINT)}
          value={redirectUrl}
          onChange={(typed) => set({ redirectUrl: typed })}
        />
        <NumberField
          label={t('Delay')}
          unit="s"
          min={0}
          max={120}
          disabled={!redirectUrl}
          value={redirectDelay}
          onChange={(seconds) => set({ redirectDelay: seconds })}
        />
      </div>
      <div className="flex flex-col gap-2">
        <SettingToggleRow
          label={t('Show the order summary')}
          checked={confirmation.showOrderSummary}
          onCheckedChange={(showOrderSummary) => set({ showOrderSummary })}
        />
        <SettingToggleRow
          label={t('Email a receipt')}
          checked={confirmation.emailReceiptEnabled}
          onCheckedChange={(emailReceiptEnabled) => set({ emailReceiptEnabled })}
        />
      </div>
    </EditorSection>
  )
}

/** What a paid order leads to. */
export function AfterPurchaseStep({ editor }: StepProps) {
  const t = useTranslation()
  // Turning this off only hides the actions and the card. Their settings in automationConfig are
  // not touched, so they reappear when it is turned on again.
  const { automationEnabled } = editor.draft
  return (
    <div className="flex flex-col gap-8">
      <Confirmation editor={editor} />
      <EditorSection
        title={t('Automations')}
        description={t('They run in the order in which you turn them on.')}
      >
        <div className="flex flex-col gap-2">
          <SettingToggleRow
            label={t('Run actions after a purchase')}
            checked={automationEnabled}
            onCheckedChange={(isOn) => editor.patch({ automationEnabled: isOn })}
          />
          {automationEnabled && <Actions editor={editor} />}
          {automationEnabled && <WelcomeCard editor={editor} />}
        </div>
      </EditorSection>
    </div>
  )
}
