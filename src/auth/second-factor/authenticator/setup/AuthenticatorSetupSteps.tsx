/*
 * Lays out the setup as four numbered steps: get an app, add the account by QR code or key, type
 * the code, verify. It keeps no state of its own. The caller passes in the field and the button as
 * elements and has to put the form around the whole list, since the two end up in different steps.
 */
import { QRCodeSVG } from 'qrcode.react'
import type { ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { SetupKeyBox } from './SetupKeyBox'
import { SetupStep } from './SetupStep'

/**
 * Matches sm:size-42, which is 42 × 4 = 168 px at Tailwind's default spacing; below that
 * breakpoint size-38 scales the drawing to 152 px.
 */
const QR_SIZE_PX = 168
/**
 * The empty border around the code, counted in modules; scanners need it to find the edges.
 */
const QUIET_MODULES = 4

export interface AuthenticatorSetupStepsProps {
  /** What the QR code holds. */
  setupUri: string
  /**
   * Shown and copied as text for people who can't scan the code.
   */
  setupKey: string
  codeInput: ReactNode
  verifyButton: ReactNode
}

/** The way from no authenticator app to its first code. */
export function AuthenticatorSetupSteps(props: AuthenticatorSetupStepsProps) {
  const { setupUri, setupKey, codeInput, verifyButton } = props
  const t = useTranslation()
  // The columns follow the width of this container, not of the window. When wide, steps 1 and 2
  // fill the left column and 3 and 4 the right: step 2 spans rows 2 and 3, step 3 spans rows 1 and
  // 2, and step 4 takes row 3. When narrow, they stack in order from 1 to 4.
  return (
    // Two columns keep the last step in view on a laptop.
    <div className="@container">
      <ol className="grid gap-5 @2xl:grid-cols-[1fr_21rem] @2xl:grid-rows-[auto_auto_1fr] @2xl:gap-x-10">
        <SetupStep number={1} title={t('Get a free authenticator app')}>
          <p className="text-muted-foreground">
            {t('Such as Google Authenticator or Microsoft Authenticator, from your app store.')}
          </p>
        </SetupStep>
        <SetupStep
          number={2}
          className="@2xl:col-start-1 @2xl:row-span-2"
          title={t('Add Halvo Studio to the app')}
        >
          <p className="text-muted-foreground">{t('In the app, tap + and use this key or the QR code.')}</p>
          <div className="mt-1.5 flex flex-col-reverse gap-4 sm:flex-row">
            {/* Always black on white: cameras don't read it otherwise. */}
            <QRCodeSVG
              data-recording-hidden
              value={setupUri}
              size={QR_SIZE_PX}
              marginSize={QUIET_MODULES}
              title={t('Authenticator setup QR code')}
              className="size-38 shrink-0 self-center rounded-xl sm:size-42 sm:self-start"
            />
            <SetupKeyBox setupKey={setupKey} />
          </div>
        </SetupStep>
        <SetupStep
          number={3}
          className="@2xl:col-start-2 @2xl:row-span-2 @2xl:row-start-1"
          title={t('Enter the 6-digit code')}
        >
          <p className="text-muted-foreground">
            {t(
              'The app now shows a 6-digit code for Halvo Studio. It changes every 30 seconds, so use the one showing now.',
            )}
          </p>
          <div className="mt-1.5">{codeInput}</div>
        </SetupStep>
        <SetupStep
          number={4}
          className="@2xl:col-start-2 @2xl:row-start-3"
          title={t('Tap Verify and continue')}
        >
          <p className="text-muted-foreground">
            {t('That’s it. Next time you sign in, just open the app for a fresh code.')}
          </p>
          <div className="mt-1.5">{verifyButton}</div>
        </SetupStep>
      </ol>
    </div>
  )
}
