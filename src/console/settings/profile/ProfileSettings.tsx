/*
 * Puts the profile screen together: a header, the cards whose condition accepts the user, and the
 * timezone card. The container is keyed by the user's id, so another user gets freshly mounted
 * cards without the drafts of the previous one. Each card has its own Suspense, so a lazy one does
 * not hide the others while it loads.
 */
import { UserRound } from 'lucide-react'
import { Suspense } from 'react'
import { PageHeader } from '@/components/ui/PageHeader'
import { useTranslation } from '@/lib/language/translate'
import { getUserId } from '@/lib/session/user'
import { resolveTimezonePreference } from '@/lib/time/zonePreference'
import { useWorkspace } from '../../access/WorkspaceProvider'
import { SettingsLoading } from '../SettingsLoading'
import { PROFILE_CARDS } from './profileCards'
import { WorkspaceTimezoneCard } from './WorkspaceTimezoneCard'

/** The signed-in user's own settings. */
export default function ProfileSettings() {
  const t = useTranslation()
  const { user, account, access } = useWorkspace()
  // The code below needs a user, and unresolved access keeps the loading view up as well.
  if (!user || access.tabAccessUnresolved) return <SettingsLoading />
  return (
    <div key={getUserId(user)} className="mx-auto flex w-full max-w-reading flex-col gap-6">
      <PageHeader icon={UserRound} title={t('Profile')} subtitle={t('How you appear and how you sign in')} />
      {PROFILE_CARDS.filter(({ isShown }) => isShown?.(user) ?? true).map(({ id, Card }) => (
        <Suspense key={id}>
          <Card user={user} />
        </Suspense>
      ))}
      <WorkspaceTimezoneCard {...resolveTimezonePreference(user, account)} isOwner={access.isOwner} />
    </div>
  )
}
