import { useEffect, useLayoutEffect } from 'react'
import { firstField, recordOf, type AnyRecord } from '@protocol/fields'
import { authApi } from '@/lib/api/authApi'
import { logger } from '@/lib/logging/logger'
import { getUserId, type User } from '@/lib/session/user'
import { normalizeStudioSettings } from '@/realtime/settings/studioSettings'
import { studioSettings, updateStudioSettings } from '@/realtime/settings/studioSettingsStore'
import { readAccountDevices } from './accountDevices'

/** A dragged slider is saved once. */
const SAVE_AFTER_MS = 600

/** The account's record as this page last wrote it; the profile is not loaded again after a save. */
let account: { userId: string; record: AnyRecord } | null = null
let lastSave: Promise<unknown> = Promise.resolve()

function openAccount(user: User) {
  const userId = getUserId(user)
  if (account?.userId === userId) return account
  const record = recordOf(firstField(user, 'studioSettings', 'studio_settings'))
  account = { userId, record }
  if ('settingsVersion' in record || 'settings' in record)
    updateStudioSettings(normalizeStudioSettings(record))
  else if (!readAccountDevices(user).mirrorVideo) updateStudioSettings({ mirrorVideo: false })
  return account
}

/** Lays fields over the account's studio settings. The server replaces the record, so saves go one after another. */
export function saveAccountStudioSettings(user: User, changes: object): Promise<unknown> {
  const opened = openAccount(user)
  const record = { ...opened.record, ...changes }
  opened.record = record
  lastSave = lastSave.catch(() => undefined).then(() => authApi.updateMe({ studioSettings: record }))
  return lastSave
}

/** Starts with the settings of a signed-in user's account, and keeps their changes there. */
export function useAccountStudioSettings(user: User | null | undefined): void {
  useLayoutEffect(() => {
    if (user) openAccount(user)
  }, [user])

  useEffect(() => {
    if (!user) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const save = () => {
      clearTimeout(timer)
      timer = undefined
      saveAccountStudioSettings(user, studioSettings.get()).catch((error: unknown) =>
        logger.warn('[Settings] Kept on this device only:', error),
      )
    }
    const stop = studioSettings.subscribe(() => {
      clearTimeout(timer)
      timer = setTimeout(save, SAVE_AFTER_MS)
    })
    return () => {
      stop()
      if (timer) save()
    }
  }, [user])
}
