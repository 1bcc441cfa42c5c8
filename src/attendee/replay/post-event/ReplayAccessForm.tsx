/*
 * Asks for what a gated replay needs and exchanges it for the video's source. `useAccessRequest`
 * holds the typed values, checks them and sends them, while `ReplayAccessForm` draws the fields
 * and messages from its state. The webinar's record decides between signing up, an address with a
 * passcode, and an address alone. On success the address is remembered and the admission goes up
 * through `onAdmitted`, whose owner then replaces the form.
 */
import { Play } from 'lucide-react'
import { useState } from 'react'
import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { TextField } from '@/components/ui/TextField'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { text, useTranslation } from '@/lib/language/translate'
import { sessionNounOf } from '@/public/model/page/sessionNoun'
import { readReplayAccessEmail, storeReplayAccessEmail } from '@/public/model/replay/replayAccess'
import { useSessionNounTranslator } from '@/public/replay/useSessionNounTranslator'
import { ReplayCard } from './replayCards'
import {
  describeReplayRefusal,
  NOT_ON_THE_LIST,
  REPLAY_EMAIL_PATTERN,
  replaySourceOf,
  suggestEmailDomainFix,
} from './replayEntry'

/** What lets somebody in: the address that they registered with, or their personal link. */
export interface ReplayPass {
  email?: string
  registrationToken?: string
  passcode?: string
}

/**
 * Keeps the pass beside the source, so that the player can request a new source when this one
 * expires.
 */
export interface ReplayAdmission extends ReplayPass {
  /** The address of the video that they got. */
  source: string
}

export interface ReplayAccessFormProps {
  webinar: AnyRecord
  webinarId: string
  /**
   * Called only with a source that was found; a refusal stays inside the form.
   */
  onAdmitted: (admission: ReplayAdmission) => void
}

/**
 * `intro` quotes the title, so `untitled` stands in where a webinar has none. `incomplete` is the
 * hint below the button until the required fields are filled.
 */
const MODES = {
  signUp: {
    intro: text('Pop in your name and email and the replay of "{title}" starts right away.'),
    untitled: text('Pop in your name and email and the replay starts right away.'),
    incomplete: text('Add your name and email and you are in.'),
  },
  passcode: {
    intro: text('Enter your email and the event passcode to watch the replay of "{title}".'),
    untitled: text('Enter your email and the event passcode to watch the replay.'),
    incomplete: text('Add your email and the passcode to watch.'),
  },
  email: {
    intro: text('Enter the email you registered with to access the replay of "{title}".'),
    untitled: text('Enter the email you registered with to access the replay.'),
    incomplete: text('Add your email to watch the replay.'),
  },
}

/**
 * The first spelling wins whenever it is present, even as false: `require_passcode: false` beside
 * `requirePasscode: true` asks for none. `GatedReplay` uses the same check to skip its silent try.
 */
export const asksPasscode = (webinar: AnyRecord): boolean =>
  Boolean(webinar.require_passcode ?? webinar.requirePasscode)

/** What was typed, and what became of sending it. `refusal` is an English sentence. */
function useAccessRequest({ webinar, webinarId, onAdmitted }: ReplayAccessFormProps) {
  // Only a literal true switches to signing up; anything else expects an address that is already
  // registered.
  const isSignUp = webinar.replay_signup === true
  const form = useForm({ firstFocus: isSignUp ? 'name' : 'email' })
  const [typed, setTyped] = useState({ name: '', email: readReplayAccessEmail(webinarId), passcode: '' })
  const [suggestion, setSuggestion] = useState('')
  // Stays in English until it is rendered, because the form compares it with `NOT_ON_THE_LIST` to
  // choose between the warning and plain error text. Translating it here would break that
  // comparison.
  const [refusal, setRefusal] = useState('')
  // Trimmed copies are checked and sent, while the inputs keep exactly what was typed.
  const [name, email] = [typed.name.trim(), typed.email.trim()]
  const isComplete = email !== '' && (!isSignUp || name !== '')

  async function send() {
    // A blank passcode counts as none, so no empty string is sent in its place.
    const passcode = typed.passcode.trim() || undefined
    const request = { webinarId, email, passcode }
    try {
      const source = replaySourceOf(
        await (isSignUp
          ? webinarsApi.signUpForReplay({ ...request, name })
          : webinarsApi.verifyReplayAccess(request)),
      )
      // Returning here keeps an address that opened nothing from being remembered.
      if (!source) return setRefusal(text('The replay for this webinar is not available yet.'))
      // Stored before `onAdmitted`, which makes the parent swap this form for the player.
      storeReplayAccessEmail(webinarId, email)
      onAdmitted({ email, passcode, source })
    } catch (error) {
      setRefusal(describeReplayRefusal(textOf(recordOf(error).message)))
    }
  }

  function submit() {
    // The same conditions disable the button, so a submit that arrives another way cannot send
    // twice or send too little.
    if (!isComplete || form.isBusy) return
    setRefusal('')
    const isAddress = REPLAY_EMAIL_PATTERN.test(email)
    // Only a sign-up gets a suggestion. In the other modes the address must match the registered
    // one, so it is sent as typed.
    const meant = isAddress && isSignUp ? suggestEmailDomainFix(email) : ''
    setSuggestion(meant)
    if (!isAddress) {
      const message = text('That email looks like it is missing a piece. Check it and try again.')
      form.report({ field: 'email', message })
    } else if (!meant || meant === suggestion) void form.run(send)
  }

  // Changing the address drops the suggestion, so the next submit judges the new one afresh.
  // Taking the suggestion comes through here too, which removes its button. Edits to the name or
  // passcode leave it standing.
  function type(changes: Partial<typeof typed>) {
    setTyped({ ...typed, ...changes })
    if ('email' in changes) setSuggestion('')
  }

  // Clears only the address; a typed passcode remains for the next attempt.
  function startOver() {
    setRefusal('')
    type({ email: '' })
    form.focus('email')
  }

  return { isSignUp, form, typed, type, suggestion, refusal, isComplete, submit, startOver }
}

/**
 * The address is put into the sentence as a line break, and splitting there gives the text on
 * either side. That way it can be set in bold wherever a translation places it.
 */
function Suggestion({ email, onTake }: { email: string; onTake: () => void }) {
  const [before, after] = useTranslation()('Did you mean {email}? Tap to use it.', { email: '\n' }).split(
    '\n',
  )
  return (
    <button
      type="button"
      className="focus-ring -mt-2 rounded-lg border border-warning/30 bg-warning/12 px-3 py-2.5 text-left text-sm wrap-anywhere"
      onClick={onTake}
    >
      {before}
      <strong>{email}</strong>
      {after}
    </button>
  )
}

/** Asks for the address that somebody registered with, or lets them sign up for the replay. */
export function ReplayAccessForm(props: ReplayAccessFormProps) {
  const { webinar } = props
  // Translates with the webinar's own noun, so a meeting is not called a webinar.
  const t = useSessionNounTranslator(sessionNounOf(webinar))
  const { isSignUp, form, typed, type, suggestion, refusal, isComplete, submit, startOver } =
    useAccessRequest(props)
  // Signing up takes precedence for the wording, though a passcode field still appears if the
  // webinar asks for one.
  const registeredMode = asksPasscode(webinar) ? 'passcode' : 'email'
  const mode = MODES[isSignUp ? 'signUp' : registeredMode]
  const title = textOf(webinar.title)
  // `name`, `value` and `onChange` follow the spread, so the options of a single field cannot
  // detach it from the shared state.
  const field = (name: keyof typeof typed, label: string, input: Parameters<typeof Input>[0]) => (
    <TextField
      label={label}
      error={form.errorOf(name)}
      {...input}
      name={name}
      value={typed[name]}
      onChange={(typed) => type({ [name]: typed })}
    />
  )
  const busyLabel = isSignUp ? t('Starting your replay...') : t('Verifying...')
  return (
    <ReplayCard
      mark={<Play aria-hidden />}
      title={t('Watch the replay')}
      body={t(title ? mode.intro : mode.untitled, { title })}
    >
      <Form form={form} onSubmit={submit} className="text-left">
        {isSignUp &&
          field('name', t('Name'), { required: true, autoComplete: 'name', placeholder: t('Your name') })}
        {field('email', t('Email'), {
          required: true,
          type: 'email',
          autoComplete: 'email',
          placeholder: 'name@example.com',
        })}
        {suggestion && <Suggestion email={suggestion} onTake={() => type({ email: suggestion })} />}
        {asksPasscode(webinar) &&
          field('passcode', t('Passcode'), {
            autoComplete: 'off',
            autoCapitalize: 'none',
            placeholder: t('Event passcode'),
          })}
        {refusal === NOT_ON_THE_LIST ? (
          <Alert severity="warning">
            {t(refusal)}
            <Button type="button" variant="outline" size="sm" className="mt-3 flex" onClick={startOver}>
              {t('Try a different email')}
            </Button>
          </Alert>
        ) : (
          refusal && <ErrorText>{t(refusal)}</ErrorText>
        )}
        <Button type="submit" size="lg" disabled={form.isBusy || !isComplete}>
          {form.isBusy && <Spinner />}
          {form.isBusy ? busyLabel : t('Watch Replay')}
        </Button>
        {!isComplete && (
          <p className="-mt-2 text-center text-xs text-muted-foreground">{t(mode.incomplete)}</p>
        )}
      </Form>
    </ReplayCard>
  )
}
