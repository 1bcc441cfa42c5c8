/*
 * Serves the routes that create, change and delete brand kits, and one that drafts a kit from a
 * website. Creating and changing both end in `store`, which moves the default mark, so a new way
 * to write kits has to go through it too. The draft is only returned to the caller and not stored;
 * saving it takes a separate request.
 */
import type { AnyRecord } from '@protocol/fields'
import { parseUrl } from '@/lib/links/parseUrl'
import type { Caller } from '../../accounts/users/callers'
import { MB, upTo } from '../../ground/http/bodyLimits'
import { bodyOf } from '../../ground/http/fields'
import { badRequest, forbidden, Refusal } from '../../ground/refusal'
import type { Family, Platform } from '../../platform'
import { type Loading, loadWithin } from '../../services/web-pages/limitLoading'
import { openPage, readPage } from '../../services/web-pages/openPage'
import { contentOf, type EntityRequest, needEntity, openEntity } from '../entities/entitiesFamily'
import { mayByRole } from '../entities/entityReach'
import { entityKind } from '../entities/entityRules'
import { readSiteBrand, styleSheetsOf } from './readSiteBrand'
import { seedBrandKits } from './seedBrandKits'

const KIND = 'brand-kit'
const SITE_WAIT_MS = 15_000
const MAX_STYLE_SHEETS = 3

/**
 * Loads the page first, because its HTML names the style sheets, and then loads these side by
 * side. The one `signal` and `add` are passed to each load, so the page and its sheets share the
 * limits of a single `loadWithin` call.
 */
async function readBrandAt({ faults }: Platform, site: URL, { signal, add }: Loading) {
  const readText = async (address: string) => {
    const page = await openPage(faults, address, signal)
    const content = String(await readPage(page, add))
    // The text of an error page must not count as the site's brand, so a status other than 200
    // gives an empty text.
    return page.status === 200 ? content : ''
  }
  const html = await readText(site.href)
  const sheets = styleSheetsOf(html, site).slice(0, MAX_STYLE_SHEETS)
  // A style sheet that fails to load counts as empty and the kit is made from the rest. A failure
  // of the page itself is not caught here and ends the whole attempt.
  return readSiteBrand(site, html, await Promise.all(sheets.map((sheet) => readText(sheet).catch(() => ''))))
}

/**
 * Brand kits. They are plain records, except that a workspace has one default. A kit can also be
 * made from a website.
 */
export const brandKitsFamily: Family = {
  seed: seedBrandKits,

  routes(api, platform) {
    const { records, callers } = platform
    const kits = records.of(entityKind(KIND))

    /** Only the owner can change the default. The previous default kit loses the mark. */
    function store(caller: Caller, content: AnyRecord, stored?: { id: string; isGlobalDefault?: unknown }) {
      const ownerId = caller.accountId
      const wasDefault = stored?.isGlobalDefault === true
      // A request that leaves the field out keeps the stored mark. A team member can therefore
      // rename the default kit: both values are true, and the check below sees no change.
      const isGlobalDefault = (content.isGlobalDefault ?? wasDefault) === true
      if (isGlobalDefault !== wasDefault && caller.member)
        throw forbidden('Only the owner chooses the default brand kit.')
      // Taking the mark from the old kit and writing the new one belong together. If only the
      // first step were kept, the workspace would be left without a default.
      return records.transaction(() => {
        const former = isGlobalDefault ? kits.list({ ownerId, isGlobalDefault }) : []
        for (const { id } of former) kits.update(id, { isGlobalDefault: false })
        const kit = { ...content, isGlobalDefault }
        // For a new kit, `ownerId` and `createdBy` come after the spread, so values in the content
        // cannot replace them.
        return stored
          ? kits.update(stored.id, kit)
          : kits.create({ ...kit, ownerId, createdBy: caller.user.id })
      })
    }

    api.post(`/entities/${KIND}`, upTo(MB), (request: EntityRequest, reply) => {
      const { rule, caller } = openEntity(platform, request, KIND)
      if (!mayByRole(rule, caller, 'change')) throw forbidden()
      void reply.code(201)
      return store(caller, contentOf(request))
    })

    api.put(`/entities/${KIND}/:id`, upTo(MB), (request: EntityRequest) => {
      const { caller, record } = needEntity(platform, request, 'change', KIND)
      return store(caller, contentOf(request, record), record)
    })

    api.delete(`/entities/${KIND}/:id`, (request: EntityRequest) => {
      const { record } = needEntity(platform, request, 'remove', KIND)
      if (record.isGlobalDefault === true)
        throw new Refusal(
          409,
          'You cannot delete the global default brand kit. Remove the global default first.',
        )
      return { success: kits.remove(record.id) }
    })

    api.post('/brand-kit/generate', async (request) => {
      callers.need(request)
      const site = parseUrl(
        bodyOf(request)
          .text('data')
          .replace(/^http:/i, 'https:'),
      )
      if (site?.protocol !== 'https:') throw badRequest('Enter a valid website URL, including https://.')
      const loader = { ip: request.ip, timeoutMs: SITE_WAIT_MS }
      // A failed load and a site without a vivid color both end as null and get the same 422
      // answer.
      const data = await loadWithin(loader, (loading) => readBrandAt(platform, site, loading)).catch(
        () => null,
      )
      if (!data) throw new Refusal(422, "We couldn't extract a kit from that — want to start blank?")
      return { success: true, data }
    })
  },
}
