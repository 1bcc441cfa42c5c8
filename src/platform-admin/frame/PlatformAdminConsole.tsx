import { useQuery } from '@tanstack/react-query'
import { Suspense } from 'react'
import { Navigate } from 'react-router'
import { statusOf } from '@/lib/api/ApiError'
import { useTranslation } from '@/lib/language/translate'
import { platformAdminApi } from '../client'
import { AdminErrorState, AdminLoadingState } from '../kit/states'
import { PlatformAdminLayout } from './PlatformAdminLayout'
import { queryAfterSwitch, useStaffAddress } from './staffAddress'
import { canOpenPlatformTab, canSeeAffiliateAdmin, DASHBOARD_TAB } from './tabs'

/** Tabs and users share the workspace console's scrolling area, so each must start at its top. */
const scrollToTop = (mark: HTMLElement | null) => mark?.closest('main')?.scrollTo({ top: 0 })

/** The console of the platform's own staff. The server says who that is. */
export default function PlatformAdminConsole() {
  const t = useTranslation()
  const { query, tab, userId, switchTo } = useStaffAddress()
  const asked = useQuery({
    queryKey: ['platform-admin', 'role'],
    queryFn: platformAdminApi.role,
    retry: false,
  })
  if (asked.isPending) return <AdminLoadingState label={t('Loading platform admin')} />
  if (statusOf(asked.error) === 403)
    return <AdminErrorState label={t('Your account does not have platform admin access.')} />
  // If only a refresh fails, the screen stays, with what is being typed in it.
  if (!asked.data)
    return <AdminErrorState label={t('Platform admin could not load')} onRetry={asked.refetch} />

  const role = asked.data.role || 'admin'
  if (!canOpenPlatformTab(tab, role))
    return <Navigate replace to={{ search: `?${queryAfterSwitch(query, tab.id, DASHBOARD_TAB.id)}` }} />
  return (
    <PlatformAdminLayout staffRole={role} activeTab={tab.id} onTabChange={switchTo}>
      <span key={`${tab.id}/${userId}`} ref={scrollToTop} hidden />
      <Suspense key={tab.id} fallback={<AdminLoadingState label={t('Loading your data…')} />}>
        <tab.Screen
          role={role}
          canWrite={Boolean(asked.data.canWrite)}
          canViewAccounts={asked.data.canViewAccounts === true}
          canSeeAffiliateAdmin={canSeeAffiliateAdmin(role)}
          onSelectUser={(id) => switchTo('users', { userId: id })}
        />
      </Suspense>
    </PlatformAdminLayout>
  )
}
