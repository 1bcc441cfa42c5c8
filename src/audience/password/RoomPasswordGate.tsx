/*
 * Shows the password screen of a room and trades what is typed for an access token. A submit hands
 * `verify` to `form.run`, and `verify` asks the server through `verifyRoomPassword`. A refusal
 * goes back into the form as the error of the `password` field, while a token goes up through
 * `onVerified`. The component neither keeps the token nor changes its screen on success, so the
 * parent has to replace it.
 */
import { KeyRound } from 'lucide-react'
import { useId, useState } from 'react'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { BrandLine, StatusPicture, StatusPage, StatusWords } from '@/entry/status-screens/StatusPage'
import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { useTranslation } from '@/lib/language/translate'
import { verifyRoomPassword } from './verifyRoomPassword'

export interface RoomPasswordGateProps {
  roomName: string
  onVerified: (accessToken: string) => void
  brandName?: string
}

/** Stands in front of a room that has a password, and hands the page the token that opens it. */
export function RoomPasswordGate({ roomName, onVerified, brandName = PRODUCT_NAME }: RoomPasswordGateProps) {
  const t = useTranslation()
  // Ties the error text to the input, so that a screen reader reads it with the field; the input
  // refers to it only while there is an error.
  const errorId = useId()
  const form = useForm({ firstFocus: 'password' })
  const [password, setPassword] = useState('')
  const { isBusy } = form
  const error = form.errorOf('password')
  // Blanks alone count as empty and are not submitted. The trimmed text serves this check only: '
  // pw ' is sent with both its blanks.
  const isEmpty = password.trim() === ''

  const verify = async () => {
    const verdict = await verifyRoomPassword(roomName, password)
    // The key decides, not the value: an acceptance can carry an empty `accessToken`, which a test
    // for truthiness would take for a refusal.
    if ('refusal' in verdict) form.report({ field: 'password', message: verdict.refusal })
    else onVerified(verdict.accessToken)
  }

  return (
    <StatusPage className="px-4">
      <div className="flex w-full max-w-md flex-col items-center gap-6 rounded-2xl border bg-card p-6 shadow-float sm:p-8 sideways:gap-4 sideways:p-4">
        <BrandLine>{brandName}</BrandLine>
        <StatusPicture>
          <KeyRound />
        </StatusPicture>
        <StatusWords title={t('This room is password protected')}>
          {t('Enter the password the host shared with you to continue.')}
        </StatusWords>
        <Form
          form={form}
          className="w-full gap-3 text-left"
          onSubmit={() => isEmpty || void form.run(verify)}
        >
          <Input
            name="password"
            type="password"
            autoComplete="off"
            aria-label={t('Room password')}
            placeholder={t('Room password')}
            aria-invalid={error !== ''}
            aria-describedby={error ? errorId : undefined}
            className="h-11 text-base"
            value={password}
            onChange={(event) => setPassword(event.target.value)}
          />
          {error && <FieldErrorText id={errorId}>{error}</FieldErrorText>}
          <Button type="submit" size="lg" disabled={isBusy || isEmpty} aria-busy={isBusy}>
            {isBusy && <Spinner />}
            {isBusy ? t('Checking…') : t('Join room')}
          </Button>
        </Form>
      </div>
    </StatusPage>
  )
}
