/*
 * Lets staff look through a customer's screens during one visit, named by the `visitId` in the
 * address. The shell keeps the chosen screen, hands it with the visit to `useAccountView`, and
 * gets back the account, the content's state and the exit action. That state, `content.at`,
 * decides what fills the main area: the customer's screen inside a read-only scope for "showing",
 * or else a loader or notice. The warning strip stands outside this choice, so Exit stays on the
 * page while a screen loads, after it fails and once the view has ended.
 */
import { Eye, LogOut } from 'lucide-react'
import { useState } from 'react'
import { useParams } from 'react-router'
import type { AccountViewScreenId } from '@protocol/staff'
import { type Action, describeFailure } from '@/components/actions/useAction'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { ReadOnlyScope } from '@/components/read-only/ReadOnlyScope'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { AccountLocaleProvider } from '@/lib/language/AccountLocaleProvider'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { RoomOwner } from '@/lib/rooms/useRoomTranslation'
import { AdminActionButton } from '../kit/controls'
import { ACCOUNT_VIEW_SCREENS, CustomerScreen, type RoomList } from './CustomerScreen'
import { useAccountView, type AccountView, type AccountViewContent } from './useAccountView'

function WarningStrip({ accountView, exit }: { accountView: AccountView | null; exit: Action<[]> }) {
  const t = useTranslation()
  // An empty name falls through to the email, which `??` would not do. Until the account is there
  // both are undefined, and the strip uses its wording without a customer.
  const customer = accountView?.customer.name || accountView?.customer.email
  return (
    <>
      <div className="flex items-center gap-3 border-b border-warning/40 bg-warning/15 px-4 pt-[max(0.5rem,env(safe-area-inset-top))] pb-2 md:px-6">
        <Eye aria-hidden className="size-4.5 shrink-0 text-warning" />
        <output className="min-w-0 flex-1 text-sm font-semibold wrap-anywhere">
          {customer ? t('Viewing as {customer} · Read-only', { customer }) : t('Viewing account · Read-only')}
        </output>
        <AdminActionButton
          size="sm"
          icon={LogOut}
          label={exit.isBusy ? t('Exiting…') : t('Exit')}
          disabled={exit.isBusy}
          onClick={() => void exit.run()}
        />
      </div>
      {exit.error && (
        <Alert className="rounded-none border-x-0 border-t-0">
          {t('Couldn’t end the view. Select Exit to try again.')}
        </Alert>
      )}
    </>
  )
}

/**
 * Keeps no choice of its own: `activeId` marks the current button, for the eye and through
 * `aria-current`, and a click only reports the id to `onSwitch`.
 */
function ScreenRow({
  activeId,
  onSwitch,
}: {
  activeId: AccountViewScreenId
  onSwitch: (id: AccountViewScreenId) => void
}) {
  const t = useTranslation()
  return (
    <nav
      aria-label={t('Customer screens')}
      className="flex shrink-0 gap-1 overflow-x-auto border-b bg-card px-3 py-2 md:px-5"
    >
      {ACCOUNT_VIEW_SCREENS.map(({ id, label, icon }) => (
        <AdminActionButton
          key={id}
          variant="ghost"
          icon={icon}
          label={t(label)}
          aria-current={id === activeId ? 'page' : undefined}
          className={cn(
            'px-3',
            id === activeId ? 'bg-primary/15 hover:bg-primary/15' : 'text-muted-foreground',
          )}
          onClick={() => onSwitch(id)}
        />
      ))}
    </nav>
  )
}

/** Shown in place of a screen. */
function NoScreen({ content }: { content: AccountViewContent }) {
  const t = useTranslation()
  if (content.at === 'loading') return <LoaderScene variant="panel" label={t('Loading customer screen…')} />
  if (content.at === 'ended')
    return (
      <NoticePanel
        className="mt-16"
        title={t('This view has ended')}
        message={t('Exit to Admin to start a new view.')}
      />
    )
  // Past this check `content` can only be the failed state, which is what lets `error` and `retry`
  // be read below.
  if (content.at !== 'failed') return null
  return (
    <NoticePanel
      className="mt-16"
      severity="error"
      title={t('Couldn’t load this screen')}
      message={describeFailure(t, content.error)}
    >
      <Button variant="outline" onClick={content.retry}>
        {t('Try again')}
      </Button>
    </NoticePanel>
  )
}

/**
 * The row of screens needs an account and goes away once the view has ended, but it stays through
 * loading and failure, so staff can move on from a screen that didn't load.
 */
function AccountViewShell({ visitId }: { visitId: string }) {
  const [screenId, setScreenId] = useState<AccountViewScreenId>('dashboard')
  // Kept here rather than in the screen: `main` is keyed by `screenId`, so a switch remounts
  // everything inside it and would lose this choice.
  const [roomList, setRoomList] = useState<RoomList>('my-rooms')
  const { accountView, content, library, exit } = useAccountView(visitId, screenId)
  // While the exit is running, a switch is ignored, whether it comes from the row or from within
  // the customer's screen. If the exit fails and is no longer busy, switching works again.
  const switchTo = (id: AccountViewScreenId) => exit.isBusy || setScreenId(id)
  return (
    <AccountLocaleProvider accountLocale={accountView?.account.locale}>
      <div className="flex h-dvh flex-col bg-background text-foreground">
        <WarningStrip accountView={accountView} exit={exit} />
        {accountView && content.at !== 'ended' && <ScreenRow activeId={screenId} onSwitch={switchTo} />}
        {/* The key starts each screen at its top. */}
        {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- only the keys can scroll it */}
        <main key={screenId} tabIndex={0} className="focus-ring relative min-h-0 flex-1 overflow-y-auto">
          <div className="mx-auto max-w-page p-4 pb-12 md:p-6">
            {content.at === 'showing' ? (
              <ReadOnlyScope>
                <RoomOwner value={content.accountView.account}>
                  <CustomerScreen
                    screenId={screenId}
                    screen={content.screen}
                    accountView={content.accountView}
                    library={library}
                    roomList={roomList}
                    onRoomList={setRoomList}
                    onSwitch={switchTo}
                  />
                </RoomOwner>
              </ReadOnlyScope>
            ) : (
              <NoScreen content={content} />
            )}
          </div>
        </main>
      </div>
    </AccountLocaleProvider>
  )
}

/** Staff look at a customer's own screens, and can change nothing. */
export default function AccountView() {
  const { visitId = '' } = useParams()
  // The key remounts the shell for another visit, so that one starts at "dashboard" and "my-rooms"
  // instead of taking over the last visit's choices.
  return <AccountViewShell key={visitId} visitId={visitId} />
}
