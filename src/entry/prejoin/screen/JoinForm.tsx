/*
 * Collects what is needed to enter and starts the join. Typed values live in the form state passed
 * in, while the screen props decide which room field appears: a typed id, a pick from the host's
 * own rooms, or none. On submit, form.join receives handOver, through which it can obtain the
 * device choice. During the join the text fields are read-only and the button is disabled.
 */
import { ArrowRight } from 'lucide-react'
import { Suspense, type ReactNode } from 'react'
import { cutText, recordOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra, lazyPage } from '@/lib/lazy/lazyPage'
import { hasCoarsePointer } from '@/lib/look/mediaQueries'
import { PREJOIN_NAME_MAX_LENGTH, type PreJoinScreenProps } from '../prejoinChoice'
import type { DeviceChoice, JoinFormState } from '../useJoinForm'

/**
 * Its code is fetched only when a host must pick a room; a block of fixed height holds its place
 * meanwhile, so the button below moves less.
 */
const OwnRoomField = lazyPage(() => import('../rooms/OwnRoomField'))
/**
 * The panel is a named export, so it is wrapped as the default one that lazy loading expects.
 */
const PhoneDialInPanel = lazyExtra(async () => ({
  default: (await import('../dial-in/PhoneDialInPanel')).PhoneDialInPanel,
}))

interface JoinFormProps {
  screen: PreJoinScreenProps
  form: JoinFormState
  /**
   * Passed on as a function and not called here, so nothing is handed over before the person
   * submits.
   */
  handOver: () => Promise<DeviceChoice>
  /** Notices, under the button. */
  children?: ReactNode
}

/** Not on a phone, where the keyboard would cover the picture. */
const focusWithKeyboard = (input: HTMLInputElement | null) => {
  // React passes null on unmount, hence the optional call. As a ref this function must keep its
  // identity: one created in each render would run again each time and pull the focus out of the
  // Room ID field while somebody types there.
  if (!hasCoarsePointer()) input?.focus({ preventScroll: true })
}

/** The name, the room where it is not known yet, and the button. */
export function JoinForm({ screen, form, handOver, children }: JoinFormProps) {
  const t = useTranslation()
  const { sessionType, registrationToken, webinarId } = screen
  // The name loses only its leading spaces while typed: "Ana " keeps its last space, so that a
  // surname can follow.
  const { name, channelName, isJoining } = form
  // At a clinic's tablet, the browser would list earlier patients.
  const isForPatients = screen.isClinicVisit === true || recordOf(screen.room).isOfClinic === true
  return (
    <form
      className="flex min-w-0 flex-col gap-4 self-start [grid-area:form]"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew, which
        // would end the preview.
        event.preventDefault()
        // Enter in a field comes here too, but not while the submit button is disabled, as
        // browsers then skip the submission.
        form.join(handOver)
      }}
    >
      <Field label={t('Your name')}>
        {(field) => (
          <Input
            {...field}
            ref={focusWithKeyboard}
            autoComplete={isForPatients ? 'off' : 'name'}
            enterKeyHint="go"
            placeholder={t('How others will see you')}
            className="h-11 md:text-base"
            readOnly={isJoining}
            value={name}
            onChange={({ target }) =>
              form.setName(cutText(target.value.trimStart(), PREJOIN_NAME_MAX_LENGTH))
            }
          />
        )}
      </Field>
      {screen.showRoomIdInput && (
        <Field label={t('Room ID')} help={t('You find it in your invitation.')}>
          {(field) => (
            <Input
              {...field}
              autoCapitalize="none"
              spellCheck={false}
              className="h-11"
              readOnly={isJoining}
              value={form.typedRoomId}
              onChange={({ target }) => form.setRoomId(target.value)}
            />
          )}
        </Field>
      )}
      {screen.mustPickRoom && (
        <Suspense fallback={<div className="h-17" />}>
          <OwnRoomField own={form.ownRooms} />
        </Suspense>
      )}
      <Button
        type="submit"
        size="lg"
        className="h-12"
        disabled={!form.canJoin || isJoining}
        aria-busy={isJoining}
      >
        {isJoining && <Spinner />}
        {isJoining ? t('Joining…') : t('Join')}
        {!isJoining && <ArrowRight />}
      </Button>
      {children}
      <Suspense>
        <PhoneDialInPanel {...{ channelName, name, sessionType, registrationToken, webinarId }} />
      </Suspense>
    </form>
  )
}
