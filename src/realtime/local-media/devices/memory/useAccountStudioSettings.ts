import { useEffect, useLayoutEffect } from 'react'
import { firstField, recordOf, type AnyRecord } from '@protocol/fields'
import { changedFields } from '@/components/forms/changedFields'
import { authApi } from '@/lib/api/authApi'
import { logger } from '@/lib/logging/logger'
import { getUserId, type User } from '@/lib/session/user'
import { normalizeStudioSettings, type StudioSettings } from '@/realtime/settings/studioSettings'
import { studioSettings, updateStudioSettings } from '@/realtime/settings/studioSettingsStore'
import { readAccountDevices } from './accountDevices'

/** A dragged slider is saved once. */
const SAVE_AFTER_MS = 600

/** What this page knows of the account's settings: the profile is not loaded again after a save. */
interface AccountSettings {
  userId: string
  /** The Studio's settings as they were last stored; null if the account has none. */
  stored: StudioSettings | null
  /** All that was changed on this page. */
  changes: AnyRecord
  /** Changes that are yet to be stored. */
  unsaved: AnyRecord
}

let account: AccountSettings | null = null
let lastSave: Promise<unknown> = Promise.resolve()

const recordIn = (user: User): AnyRecord => recordOf(firstField(user, 'studioSettings', 'studio_settings'))

function openAccount(user: User): AccountSettings {
  const userId = getUserId(user)
  if (account?.userId === userId) return account
  const record = recordIn(user)
  const hasSettings = 'settingsVersion' in record || 'settings' in record
  if (hasSettings) updateStudioSettings(normalizeStudioSettings(record))
  else if (!readAccountDevices(user).mirrorVideo) updateStudioSettings({ mirrorVideo: false })
  account = { userId, stored: hasSettings ? studioSettings.get() : null, changes: {}, unsaved: {} }
  return account
}

/** The server replaces the whole record, which another page or device may have changed meanwhile. */
async function storeUnsaved(opened: AccountSettings): Promise<void> {
  const changes = opened.unsaved
  if (Object.keys(changes).length === 0) return
  opened.unsaved = {}
  try {
    await authApi.updateMe({ studioSettings: { ...recordIn(await authApi.me()), ...changes } })
  } catch (error) {
    opened.unsaved = { ...changes, ...opened.unsaved }
    throw error
  }
}

/** Lays fields over the account's studio settings. */
export function saveAccountStudioSettings(user: User, changes: object): Promise<unknown> {
  const opened = openAccount(user)
  opened.changes = { ...opened.changes, ...changes }
  opened.unsaved = { ...opened.unsaved, ...changes }
  lastSave = lastSave.catch(() => undefined).then(() => storeUnsaved(opened))
  return lastSave
}

function saveChangedSettings(user: User): Promise<unknown> {
  const opened = openAccount(user)
  const settings = studioSettings.get()
  const changes = opened.stored ? changedFields(settings, opened.stored) : settings
  opened.stored = settings
  return saveAccountStudioSettings(user, changes)
}

/** The user with the studio settings that this page has changed since it loaded their profile. */
export const withChangedSettings = (user: User | null | undefined): User | null | undefined =>
  user && account?.userId === getUserId(user)
    ? { ...user, studioSettings: { ...recordIn(user), ...account.changes } }
    : user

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
      saveChangedSettings(user).catch((error: unknown) =>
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
