import type { ChecklistStatus, LaunchChecklist } from '@protocol/staffOperations'
import { text } from '@/lib/language/text'
import { factorsOf } from '../../accounts/second-factor/factors'
import { USERS } from '../../accounts/users/users'
import { noneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { findBrowser } from '../../services/recorder/capture/findBrowser'
import { RUNNING_DEPLOY } from './deploy'

/** How an item stands, and the lines that explain it. Addresses and code stand between backticks. */
type Finding = [status: ChecklistStatus, ...lines: string[]]

const code = (words: string) => `\`${words.replaceAll('`', '')}\``

function checkSuperAdmin({ records }: Platform): Finding {
  const count = records.of(USERS).count({ adminRole: noneOf([null, 'admin', 'viewer']) })
  return count > 0
    ? ['pass', `Super admins: ${count}.`]
    : [
        'fail',
        'Nobody can appoint staff or resolve alerts. The README says how to appoint the first super admin.',
      ]
}

function checkStaffFactors(platform: Platform): Finding {
  const staff = platform.records.of(USERS).list({ adminRole: noneOf([null]) })
  const without = staff.filter(({ id }) => {
    const factors = factorsOf(platform, id)
    return !factors?.phone && !factors?.appKey
  })
  return without.length === 0
    ? ['pass', 'Every staff member has a second factor.']
    : ['warn', `A password alone opens ${without.map(({ email }) => code(email)).join(', ')}.`]
}

const checkSignUp = (platform: Platform): Finding => [
  'info',
  platform.settings.STUDIO_SIGNUP_DISABLED === '1'
    ? 'Only invited people can sign up.'
    : 'Anybody can sign up.',
  'The setting `STUDIO_SIGNUP_DISABLED` decides.',
]

const checkHumanCheck = ({ humanCheck }: Platform): Finding => [
  'warn',
  humanCheck === 'off'
    ? 'Sign-in and sign-up ask for no human check.'
    : 'A stand-in answers for the verification service: it keeps no robot out.',
]

const checkAddress = ({ origin }: Platform): Finding =>
  origin.startsWith('https:')
    ? ['pass', `Pages are served at ${code(origin)}.`]
    : ['fail', `Pages are served without encryption, to this machine only (${code(origin)}).`]

function checkLegalPages(platform: Platform): Finding {
  const { PRIVACY_POLICY_URL: privacy, TERMS_OF_SERVICE_URL: terms } = platform.settings
  return privacy && terms
    ? ['info', `Check that ${code(privacy)} opens.`, `Check that ${code(terms)} opens.`]
    : ['fail', 'Set `PRIVACY_POLICY_URL` and `TERMS_OF_SERVICE_URL`.']
}

const checkMail = ({ outbox }: Platform): Finding => [
  'fail',
  `Nothing is sent: mails and text messages end in ${code(outbox.folder)}.`,
]

const checkPayments = (): Finding => [
  'fail',
  'Stand-ins answer for the payment services: nobody is charged or paid.',
]

function checkRecorder(): Finding {
  const program = findBrowser()
  return program
    ? ['pass', `Rooms are captured by ${code(program)}.`]
    : ['fail', 'Install the package `chromium`, or set `CHROMIUM_PATH`.']
}

const CHECKLIST: Record<string, [id: string, label: string, check: (platform: Platform) => Finding][]> = {
  Access: [
    ['super-admin', text('A super admin is appointed'), checkSuperAdmin],
    ['staff-factors', text('Staff use a second factor'), checkStaffFactors],
    ['sign-up', text('Who can sign up'), checkSignUp],
    ['human-check', text('Human verification'), checkHumanCheck],
  ],
  Addresses: [
    ['address', text('Public HTTPS address'), checkAddress],
    ['legal', text('Privacy policy and terms'), checkLegalPages],
  ],
  Services: [
    ['mail', text('Mail and text messages'), checkMail],
    ['payments', text('Payments and payouts'), checkPayments],
    ['recorder', text('Recorder'), checkRecorder],
  ],
}

/** What stands between this installation and real customers. */
export function readLaunchChecklist(platform: Platform): LaunchChecklist {
  const counts = { pass: 0, fail: 0, warn: 0, info: 0 }
  const categories = Object.entries(CHECKLIST).map(([category, checks]) => ({
    category,
    items: checks.map(([id, label, check]) => {
      const [status, ...lines] = check(platform)
      counts[status] += 1
      return { id, label, status, lines }
    }),
  }))
  const unblocked = counts.warn > 0 ? 'warnings' : 'ready'
  const overall = counts.fail > 0 ? 'blocked' : unblocked
  return { overall, counts, checkedAt: platform.clock.isoNow(), deploy: RUNNING_DEPLOY, categories }
}
