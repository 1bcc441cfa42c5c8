/*
 * Fills a test platform with a large ledger for one user, then times four GET requests over it and
 * returns the median of each in milliseconds beside an aim of 100. The ledger is filled before the
 * first request, so every path reads the same entries. Any answer other than 200 ends the
 * measurement with an error, and the platform is stopped either way.
 */
import { USERS } from '../../accounts/users/users'
import { Clock } from '../../ground/clock'
import { startTestPlatform } from '../../startTestPlatform'
import { recordPayment, refer } from '../referrals/commissions'
import { grant } from '../rewards/grants'
import { LEDGER_ENTRIES } from './ledger'

const ENTRIES = 50_000
const CUSTOMERS = 1_000
/**
 * Keep this odd: the median is read at index (9 - 1) / 2 = 4, and an even number would give a
 * fractional index and so NaN.
 */
const TRIES = 9
const PATHS = [
  '/affiliate/program',
  '/affiliate/payments',
  '/rewards/balance',
  '/rewards/transactions?limit=20',
]

/** Measures how long a person waits for their figures if a whole large ledger belongs to them. */
export async function measureLedger() {
  const platform = await startTestPlatform()
  try {
    const { records } = platform
    const books = { records, clock: new Clock() }
    const userId = records.of(USERS).find({ email: 'host@example.com' })?.id ?? ''
    records.transaction(() => {
      // Each turn records a payment and a grant, hence half of ENTRIES: 25,000 turns, or 25
      // payments for each customer.
      for (let turn = 0; turn < ENTRIES / 2; turn += 1) {
        const customerId = `customer-${turn % CUSTOMERS}`
        refer(books, userId, customerId)
        recordPayment(books, {
          customerId,
          tier: 'Basic',
          isAnnual: false,
          paidCents: 2_900,
          paidAt: books.clock.isoNow(),
        })
        grant(books, userId, 'attend', 0.1)
      }
    })
    const token = await platform.signIn()
    const ledger = `a ledger of ${records.of(LEDGER_ENTRIES).count()} entries`
    const figures: { what: string; measured: number; aim: number; unit: string }[] = []
    for (const path of PATHS) {
      const times: number[] = []
      while (times.length < TRIES) {
        const startMs = performance.now()
        const { status } = await platform.call('GET', `/api${path}`, { token })
        if (status !== 200) throw new Error(`${path} answered ${status}.`)
        times.push(performance.now() - startMs)
      }
      const measured = times.toSorted((a, b) => a - b)[(TRIES - 1) / 2] ?? NaN
      figures.push({ what: `${ledger}: ${path}`, measured, aim: 100, unit: 'ms' })
    }
    return figures
  } finally {
    await platform.stop()
  }
}
