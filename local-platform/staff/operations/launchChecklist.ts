/*
 * Works out how ready this installation is for real customers. CHECKLIST groups the checks by
 * category, and readLaunchChecklist runs them in that order, counts their statuses and derives the
 * overall verdict from the counts. A check returns a status followed by its explanatory lines, and
 * looks at the platform's settings and records or at the machine. Nothing is stored, so a changed
 * record shows at the next reading.
 */
import type { ChecklistLine, ChecklistStatus, LaunchChecklist } from '@protocol/staffOperations'
import { text } from '@/lib/language/text'
import { factorsOf } from '../../accounts/second-factor/factors'
import type { Platform } from '../../platform'
import { findBrowser } from '../../services/recorder/capture/findBrowser'
import { listStaffWith } from '../guard/staffRights'
import { RUNNING_DEPLOY } from './deploy'

/** The status of an item, with lines that explain it. */
type Finding = [status: ChecklistStatus, ...lines: ChecklistLine[]]

/**
 * The values stay apart from the sentence, which keeps its placeholders such as {count}.
 */
const line = (sentence: string, vars: Record<string, string | number>) => ({ text: sentence, vars })
/**
 * Backticks within the value are removed, because one of them would end the code span too early.
 */
const code = (words: string) => `\`${words.replaceAll('`', '')}\``

/**
 * Without a super admin this fails rather than warns, which makes the overall verdict 'blocked'.
 */
function checkSuperAdmin(platform: Platform): Finding {
  const count = listStaffWith(platform, 'super').length
  return count > 0
    ? ['pass', line(text('Super admins: {count}.'), { count })]
    : [
        'fail',
        text(
          'Nobody can appoint staff or resolve alerts. The README says how to appoint the first super admin.',
        ),
      ]
}

function checkStaffFactors(platform: Platform): Finding {
  // One factor is enough, be it a phone or an app key. Somebody with no record of factors at all
  // counts as having none, and their address is named in the warning.
  const without = listStaffWith(platform, 'read').filter(({ id }) => {
    const factors = factorsOf(platform, id)
    return !factors?.phone && !factors?.appKey
  })
  return without.length === 0
    ? ['pass', text('Every staff member has a second factor.')]
    : [
        'warn',
        line(text('A password alone opens {accounts}.'), {
          accounts: without.map(({ email }) => code(email)).join(', '),
        }),
      ]
}

/**
 * The status is 'info' either way, so this line informs without affecting the verdict. Any value
 * of the setting other than '1' leaves sign-up open.
 */
const checkSignUp = (platform: Platform): Finding => [
  'info',
  platform.settings.STUDIO_SIGNUP_DISABLED === '1'
    ? text('Only invited people can sign up.')
    : text('Anybody can sign up.'),
  text('The setting `STUDIO_SIGNUP_DISABLED` decides.'),
]

/**
 * There is no passing result here: both modes admit robots, so the item stays a warning.
 */
const checkHumanCheck = ({ humanCheck }: Platform): Finding => [
  'warn',
  humanCheck === 'off'
    ? text('Sign-in and sign-up ask for no human check.')
    : text('A stand-in answers for the verification service: it keeps no robot out.'),
]

const checkAddress = ({ origin }: Platform): Finding =>
  origin.startsWith('https:')
    ? ['pass', line(text('Pages are served at {address}.'), { address: code(origin) })]
    : [
        'fail',
        line(text('Pages are served without encryption, to this machine only ({address}).'), {
          address: code(origin),
        }),
      ]

/**
 * Both addresses must be set; with one of them missing the item fails. Set addresses give 'info'
 * and not 'pass', because the pages are not fetched here and somebody has to open them.
 */
function checkLegalPages(platform: Platform): Finding {
  const { PRIVACY_POLICY_URL: privacy, TERMS_OF_SERVICE_URL: terms } = platform.settings
  return privacy && terms
    ? [
        'info',
        ...[privacy, terms].map((page) => line(text('Check that {address} opens.'), { address: code(page) })),
      ]
    : ['fail', text('Set `PRIVACY_POLICY_URL` and `TERMS_OF_SERVICE_URL`.')]
}

/**
 * This and the payments item fail whatever the settings are, so with the present list the overall
 * verdict is 'blocked'.
 */
const checkMail = ({ outbox }: Platform): Finding => [
  'fail',
  line(text('Nothing is sent: mails and text messages end in {folder}.'), { folder: code(outbox.folder) }),
]

const checkPayments = (): Finding => [
  'fail',
  text('Stand-ins answer for the payment services: nobody is charged or paid.'),
]

function checkRecorder(): Finding {
  const program = findBrowser()
  return program
    ? ['pass', line(text('Rooms are captured by {program}.'), { program: code(program) })]
    : ['fail', text('Install the package `chromium`, or set `CHROMIUM_PATH`.')]
}

/**
 * Categories and items are shown in the order written here. The ids go out with the answer, and
 * the tests look for 'super-admin' as the first item of the first category.
 */
const CHECKLIST: Record<string, [id: string, label: string, check: (platform: Platform) => Finding][]> = {
  [text('Access')]: [
    ['super-admin', text('A super admin is appointed'), checkSuperAdmin],
    ['staff-factors', text('Staff use a second factor'), checkStaffFactors],
    ['sign-up', text('Who can sign up'), checkSignUp],
    ['human-check', text('Human verification'), checkHumanCheck],
  ],
  [text('Addresses')]: [
    ['address', text('Public HTTPS address'), checkAddress],
    ['legal', text('Privacy policy and terms'), checkLegalPages],
  ],
  [text('Services')]: [
    ['mail', text('Mail and text messages'), checkMail],
    ['payments', text('Payments and payouts'), checkPayments],
    ['recorder', text('Recorder'), checkRecorder],
  ],
}

/** Checks what this installation still needs before real customers use it. */
export function readLaunchChecklist(platform: Platform): LaunchChecklist {
  const counts = { pass: 0, fail: 0, warn: 0, info: 0 }
  const categories = Object.entries(CHECKLIST).map(([category, checks]) => ({
    category,
    items: checks.map(([id, label, check]) => {
      // The first element is the status and the rest are the lines, however many a check returns.
      const [status, ...lines] = check(platform)
      counts[status] += 1
      return { id, label, status, lines }
    }),
  }))
  // A single failure outweighs any number of warnings, and 'info' has no say: 0 failures and 2
  // warnings give 'warnings', while 1 failure gives 'blocked'.
  const unblocked = counts.warn > 0 ? 'warnings' : 'ready'
  const overall = counts.fail > 0 ? 'blocked' : unblocked
  return { overall, counts, checkedAt: platform.clock.isoNow(), deploy: RUNNING_DEPLOY, categories }
}
