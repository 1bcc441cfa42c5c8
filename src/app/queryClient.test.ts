/*
 * Checks that an account record in the query cache reaches knownAccount, whether it is set
 * directly or fetched by refreshInterfaceLocale.
 */
import { expect, it, vi } from 'vitest'
import { knownAccount } from '@/lib/language/AppLocaleProvider'
import { refreshInterfaceLocale } from '@/lib/language/refreshInterfaceLocale'
import { queryClient } from './queryClient'

it('tells the language provider of the account, and of no other record', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ success: true, data: { locale: 'pt-BR' } }))
  // This key merely begins like the account's, so its locale must not be taken over.
  queryClient.setQueryData(['account', 'other'], { locale: 'fr' })
  expect(knownAccount.get()).toBeUndefined()
  queryClient.setQueryData(['account'], { locale: 'es' })
  expect(knownAccount.get()).toEqual({ locale: 'es' })

  await refreshInterfaceLocale(queryClient)
  expect(knownAccount.get()).toEqual({ locale: 'pt-BR' })
})
