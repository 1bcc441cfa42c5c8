/** Who sees the records of a kind, and who changes them. */
export interface EntityRule {
  /** "account": the workspace they belong to; "person": one user alone; "everybody": all who are signed in. */
  seenBy: 'account' | 'person' | 'everybody'
  /** "platform": no request changes them, only what happens elsewhere. */
  changedBy: 'owner' | 'platform'
}

const OF_ACCOUNT: EntityRule = { seenBy: 'account', changedBy: 'owner' }
const OF_PERSON: EntityRule = { seenBy: 'person', changedBy: 'owner' }
const SHOWN_TO_ALL: EntityRule = { seenBy: 'everybody', changedBy: 'owner' }
const CATALOG: EntityRule = { seenBy: 'everybody', changedBy: 'platform' }
const LEDGER: EntityRule = { seenBy: 'person', changedBy: 'platform' }

/**
 * Records that need no more than storing, by the name in their address. A family with rules of its own for one of
 * them adds its own routes: those come first.
 */
export const ENTITY_RULES: ReadonlyMap<string, EntityRule> = new Map([
  ...rows(
    OF_ACCOUNT,
    'attribution attribution-link auction-bid auction-participant auction-payment auction-session',
  ),
  ...rows(OF_ACCOUNT, 'brand-kit co-host contract element element-folder event event-attribution'),
  ...rows(
    OF_ACCOUNT,
    'event-attribution-settings event-folder event-link-click event-share-link follow-up-campaign',
  ),
  ...rows(
    OF_ACCOUNT,
    'lead-capture link-click recurring-event-rule repurposed-clip scheduled-meeting settings',
  ),
  ...rows(OF_ACCOUNT, 'shared-clip shared-presentation webinar-question webinar-registration webinar-scene'),
  ...rows(OF_PERSON, 'notification user-overlay'),
  ...rows(SHOWN_TO_ALL, 'scene-template'),
  ...rows(CATALOG, 'overlay-pack overlay-template rewards-config'),
  ...rows(LEDGER, 'token-transaction user-token-balance'),
])

function rows(rule: EntityRule, names: string): [string, EntityRule][] {
  return names.split(' ').map((name) => [name, rule])
}
