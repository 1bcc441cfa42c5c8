/*
 * Holds the fields of the four steps that are filled in, leaving the review to its own component.
 * Each step gets the same StepProps and reads and writes the one set of values in the wizard, so
 * nothing is lost when a step is unmounted. Fields are bound by key through textFor and switchFor,
 * or get values, set and form as a bundle from fieldsOf. Whether a step may be left is decided in
 * useWizard, not here.
 */
import { ClipboardList, Image, MessagesSquare, PlayCircle, Users } from 'lucide-react'
import { type AnyRecord, firstText, idText, recordOf, textOf } from '@protocol/fields'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { ImageField } from '../../schedule/fields/ImageField'
import { type Choice, OptionalChoiceField, RoomField } from '../../schedule/fields/inputs'
import { TitleFields } from '../../schedule/fields/meetingFields'
import { CollapsibleSection, SettingToggleRow } from '../../schedule/fields/sections'
import { WhenFields } from '../../schedule/fields/WhenFields'
import { INVALID_ADDRESS } from '../../schedule/form/addresses'
import { LandingLayoutChooser } from '../fields/LandingLayoutChooser'
import { QuestionBuilder } from '../fields/QuestionBuilder'
import * as Fields from '../fields/webinarFields'
import type { Wizard, WizardSection } from './useWizard'
import type { WizardContext } from './wizardRules'

/**
 * The review step and the live preview take the same props, so a change here reaches them too.
 */
export interface StepProps {
  wizard: Wizard
  context: WizardContext
  brandKits: readonly AnyRecord[]
}

/**
 * Narrows the wizard to what fields need, so that moving between steps and saving stay out of
 * their props.
 */
const fieldsOf = ({ values, set, form }: Wizard) => ({ values, set, form })

/**
 * The optional part of the first step, folded into three sections that are closed until the
 * wizard's state says otherwise.
 */
function DetailSections({ wizard, webinar }: { wizard: Wizard; webinar: WizardContext['webinar'] }) {
  const t = useTranslation()
  const fields = fieldsOf(wizard)
  // An empty room_id stands for a room still to be created. A new webinar has no ownRoomId, so
  // there only the empty choice counts as its own room.
  const hasOwnRoom = ['', webinar?.ownRoomId].includes(wizard.values.room_id)
  // Zero becomes undefined at the badge, so an empty section shows no number.
  const speakers = wizard.values.co_host_emails.length + wizard.values.presenter_emails.length
  // The open state is kept in the wizard rather than in the section, because commit in useWizard
  // opens "stage" when a typed address there is invalid. A section without an entry counts as
  // closed.
  const section = (name: WizardSection) => ({
    isOpen: wizard.openSections[name] === true,
    onOpenChange: (isOpen: boolean) => wizard.openSection(name, isOpen),
  })
  // Other fields report the fault to the form under their own name. For presenters it becomes a
  // toast with its own wording, where anything but an invalid address is announced as a duplicate.
  function refuseAddress(field: string, message: string) {
    if (field !== 'presenter') wizard.form.report({ field, message })
    else if (message === INVALID_ADDRESS)
      toast.error(t('Please enter a valid email address for the presenter.'))
    else toast.error(t('This presenter email is already added.'))
  }
  // The hint about who can start the webinar appears only when another room than its own is
  // chosen.
  return (
    <div className="flex flex-col gap-3">
      <CollapsibleSection
        title={t('Co-hosts and presenters')}
        icon={Users}
        badge={speakers || undefined}
        {...section('stage')}
      >
        <Fields.StageFields {...fields} onRefused={refuseAddress} />
        <SettingToggleRow
          label={t('Co-hosts can start the webinar')}
          hint={
            hasOwnRoom
              ? undefined
              : t('Only in a new room of its own. In the chosen room, you or your team start it.')
          }
          {...Fields.switchFor(fields, 'allow_co_hosts_start')}
        />
      </CollapsibleSection>
      <CollapsibleSection title={t('In the live room')} icon={MessagesSquare} {...section('attendee')}>
        <Fields.LiveRoomFields {...fields} />
      </CollapsibleSection>
      <CollapsibleSection title={t('Background')} icon={Image} {...section('customization')}>
        <Fields.BackgroundFields {...fields} />
      </CollapsibleSection>
    </div>
  )
}

/** What the webinar is, when and where it takes place, and who is on stage. */
export function DetailsStep({
  wizard,
  context: { webinar, rooms, delegatedRooms, allowDedicatedRoom },
}: StepProps) {
  const t = useTranslation()
  const fields = fieldsOf(wizard)
  const { values, set, form } = fields
  // WhenFields has its own names for day, time, minutes and zone, mapped here in both directions
  // and set together in one update. The room list has three cases: a new webinar with
  // allowDedicatedRoom gets rooms plus "A new room of its own", a new one without it gets only
  // delegatedRooms, and an existing one gets rooms without the extra choice. tellsOfLobby is false
  // only for the webinar's own room.
  return (
    <>
      <TitleFields {...fields} placeholder={t('Webinar Title')} />
      <WhenFields
        form={form}
        value={{
          day: values.scheduled_start,
          time: values.scheduled_time,
          minutes: values.duration_minutes,
          zone: values.timezone,
        }}
        onChange={({ day, time, minutes, zone }) =>
          set({ scheduled_start: day, scheduled_time: time, duration_minutes: minutes, timezone: zone })
        }
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <RoomField
          tellsOfLobby={values.room_id !== webinar?.ownRoomId}
          rooms={allowDedicatedRoom || webinar ? rooms : delegatedRooms}
          withoutRoom={allowDedicatedRoom && !webinar ? t('A new room of its own') : undefined}
          {...Fields.textFor(fields, 'room_id')}
        />
        <TextField
          autoComplete="off"
          label={t('Internal name')}
          placeholder={t('Only your team sees it')}
          maxLength={100}
          {...Fields.textFor(fields, 'internalName')}
        />
      </div>
      <DetailSections wizard={wizard} webinar={webinar} />
    </>
  )
}

/** Who gets in, and what they are asked. */
export function RegistrationStep({ wizard, brandKits }: StepProps) {
  const t = useTranslation()
  const fields = fieldsOf(wizard)
  // Looked up just for its primary colour; an empty colour is passed to the question builder as
  // undefined.
  const kit = brandKits.find(({ id }) => id === wizard.values.brand_kit_id)
  // Questions are drawn only while registration is required. Leaving the builder out removes
  // nothing from the values by itself.
  return (
    <>
      <CollapsibleSection title={t('Registration')} icon={ClipboardList} defaultOpen>
        <SettingToggleRow
          label={t('Require registration')}
          hint={t('People register first and get a personal link.')}
          {...Fields.switchFor(fields, 'require_registration')}
        />
        <Fields.SeatFields {...fields} />
        {wizard.values.require_registration && (
          <QuestionBuilder {...fields} color={textOf(recordOf(kit?.colors).primary) || undefined} />
        )}
      </CollapsibleSection>
      <CollapsibleSection title={t('Replay')} icon={PlayCircle} defaultOpen>
        <Fields.ReplayFields {...fields} />
      </CollapsibleSection>
    </>
  )
}

/** How the public page looks. */
export function LandingStep({ wizard, brandKits }: StepProps) {
  const t = useTranslation()
  const fields = fieldsOf(wizard)
  // Pairs of stored value and visible name. A kit without a name is listed as "Brand Kit", so that
  // its choice isn't blank.
  const kits = brandKits.map((kit): Choice => [idText(kit.id), firstText(kit, 'name') || t('Brand Kit')])
  // The empty value placed before the kits means the account's default and is how a chosen kit is
  // given up again.
  return (
    <>
      <LandingLayoutChooser {...Fields.textFor(fields, 'layout_type')} />
      <ImageField
        kind="hero"
        label={t('Hero image')}
        {...Fields.textFor(fields, 'registration_hero_image_url')}
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <OptionalChoiceField
          label={t('Brand Kit')}
          choices={[['', t('Account default')], ...kits]}
          {...Fields.textFor(fields, 'brand_kit_id')}
        />
        <Fields.ButtonTextField {...fields} />
      </div>
      <TextField
        autoComplete="off"
        label={t('Host name')}
        maxLength={100}
        {...Fields.textFor(fields, 'host_name')}
      />
    </>
  )
}

/** What registrants are sent. */
export const EmailsStep = ({ wizard }: StepProps) => (
  <Fields.EmailFields {...fieldsOf(wizard)} offersCalendarFile />
)
