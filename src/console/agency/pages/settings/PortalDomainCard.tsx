/*
 * Lets an agency save the domain of its portal and then bring it live. The form has two parts,
 * which are cleaned the same way for the check and for the request. Once the agency has a custom
 * domain, the footer shows its DNS record and two actions: verify first, then generate the
 * certificate. Their outcome is read from the refreshed agency record, not kept here.
 */
import { Lock, RefreshCw } from 'lucide-react'
import type { AgencyProfile } from '@protocol/partners/agency'
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { TextField } from '@/components/ui/TextField'
import { AGENCY_FAULTS, hostPartOf, isPortalDomain } from '@/lib/agency/agencyBrand'
import { agencyApi } from '@/lib/api/resources/agencyApi'
import { text, useTranslation } from '@/lib/language/translate'
import { useAgencyCache } from '../../agencyQueries'
import type { AgencyWorkspaceSettings } from '../../records/agencyRecords'
import { useSettingsGroup } from '../../shell/formParts'
import { AgencyButton, SuccessLine } from '../../shell/pageParts'
import { DnsRecord, GroupCard } from './settingsParts'

type DomainForm = Pick<AgencyWorkspaceSettings, 'subdomainPrefix' | 'rootDomain'>

/**
 * Lower-cases what hostPartOf returns and strips dots at both ends: 'Example.com.' becomes
 * 'example.com'. Dots inside stay, so a subdomain may have several levels.
 */
const cleanPart = (typed: string) =>
  hostPartOf(typed)
    .toLowerCase()
    .replace(/^\.+|\.+$/g, '')

/**
 * The form's rootDomain is called domain in the request. findFault goes through this function too,
 * so what is checked is exactly what is sent.
 */
const toRequest = ({ subdomainPrefix, rootDomain }: DomainForm) => ({
  subdomainPrefix: cleanPart(subdomainPrefix),
  domain: cleanPart(rootDomain),
})

/**
 * The domain is checked first, since the full host cannot be right without it. An empty subdomain
 * is allowed. Otherwise the joined name is tested, 'portal' and 'example.com' as
 * 'portal.example.com'. The faults carry the form's field names, not those of the request.
 */
function findFault(form: DomainForm) {
  const { subdomainPrefix, domain } = toRequest(form)
  if (!isPortalDomain(domain)) return { field: 'rootDomain', message: AGENCY_FAULTS.domain }
  if (!subdomainPrefix || isPortalDomain(`${subdomainPrefix}.${domain}`)) return null
  return { field: 'subdomainPrefix', message: AGENCY_FAULTS.domain }
}

/** The two steps that bring a saved domain live. */
function GoingLive({
  customDomain = '',
  customUrl,
  dnsTarget = '',
  domainVerified = false,
  sslActive,
}: Partial<AgencyProfile>) {
  const t = useTranslation()
  const cache = useAgencyCache()
  // The name of the step is also the name of the API method, so the two must stay equal. The
  // refresh hangs on finally and so runs after a failure as well.
  const step = useAction(
    (name: 'verifyDns' | 'generateSsl') =>
      agencyApi[name]().finally(() => cache.refresh('overview', 'me', 'activity-log')),
    { showsErrorInPlace: true },
  )
  // busyWith holds the arguments of the running call. While nothing runs, the empty array leaves
  // `running` undefined.
  const [running] = step.busyWith ?? []
  // A target made only of digits and dots is shown as an A record, anything else, an empty one
  // included, as a CNAME. The buttons keep the order: verifying is open until the domain is
  // verified, and the certificate only after that. An active certificate replaces both with the
  // sign-in address.
  return (
    <div className="flex flex-col gap-3 border-t pt-4">
      <DnsRecord
        type={/^[\d.]+$/.test(dnsTarget) ? 'A' : 'CNAME'}
        host={customDomain}
        value={dnsTarget}
        valid={domainVerified}
      />
      {step.error && <Alert>{step.error}</Alert>}
      {sslActive ? (
        <SuccessLine>
          {customUrl?.startsWith('https:')
            ? t('The certificate is active. Your members sign in at {address}', { address: customUrl })
            : t('Your members sign in at {address}', { address: customUrl })}
        </SuccessLine>
      ) : (
        <div className="flex flex-wrap gap-2">
          <AgencyButton
            icon={RefreshCw}
            disabled={step.isBusy || domainVerified}
            onClick={() => void step.run('verifyDns')}
          >
            {running === 'verifyDns' ? t('Checking…') : t('Verify DNS')}
          </AgencyButton>
          <AgencyButton
            icon={Lock}
            disabled={step.isBusy || !domainVerified}
            onClick={() => void step.run('generateSsl')}
          >
            {running === 'generateSsl' ? t('Generating…') : t('Generate SSL Certificate')}
          </AgencyButton>
        </div>
      )}
    </div>
  )
}

export function PortalDomainCard({
  settings,
  agency = {},
}: {
  /**
   * Only the two domain fields are asked for, so the page can pass its whole settings record.
   */
  settings: DomainForm
  agency?: Partial<AgencyProfile>
}) {
  const t = useTranslation()
  const { subdomainPrefix, rootDomain } = settings
  // Just the two fields are picked out as saved values. Handing over `settings` itself would bring
  // the rest of the record into the form.
  const group = useSettingsGroup({
    saved: { subdomainPrefix, rootDomain },
    findFault,
    toRequest,
    done: agency.domainVerified
      ? text('Settings saved.')
      : text('Domain settings saved. Add the DNS record below, then verify once DNS has propagated.'),
    failed: text('Could not save settings.'),
  })
  // The footer appears once a custom domain is stored. Its key is that domain, so saving another
  // one mounts GoingLive anew and an error about the old domain disappears.
  return (
    <GroupCard
      title={t('Portal Domain')}
      note={
        agency.sslActive
          ? t(
              'The address at which your members sign in, under your brand. It ends once you save another one, which has to be verified first.',
            )
          : t('The address at which your members sign in, under your brand.')
      }
      saveLabel={t('Save Domain')}
      group={group}
      footer={agency.customDomain && <GoingLive key={agency.customDomain} {...agency} />}
    >
      <TextField
        label={t('Subdomain')}
        placeholder="portal"
        autoCapitalize="none"
        {...group.field('subdomainPrefix')}
      />
      <TextField
        label={t('Domain')}
        placeholder="example.com"
        autoCapitalize="none"
        {...group.field('rootDomain')}
      />
    </GroupCard>
  )
}
