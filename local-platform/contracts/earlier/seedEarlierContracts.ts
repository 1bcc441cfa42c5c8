/*
 * Stores four sample contracts for one owner that share a single saved PDF. They go to the records
 * directly, because reviseUploadedContract would strip the evidence from the signed one.
 */
import type { Platform } from '../../platform'
import { makeSampleContract } from '../samples/sampleContract'
import { UPLOADED_CONTRACTS } from './uploadedContracts'

/** One uploaded contract in each state; "Send link" gives the sent ones their link. */
export async function seedEarlierContracts({ files, records, clock }: Platform, ownerId: string) {
  // Returns the two file fields under the names that a contract has, so they can be spread into
  // each record.
  const keep = async (fileName: string, content: Buffer | string) => ({
    fileName,
    fileUrl: files.urlOf(await files.save(fileName, content, ownerId)),
  })
  const pdf = await keep('Agreement.pdf', Buffer.from((await makeSampleContract([])).pdf))
  // Nine days back on the platform's clock. Contract and signer get the same value, so their times
  // agree.
  const signedAt = clock.isoIn(-9 * 24 * 60 * 60 * 1000)
  const evidence = {
    signature_data: 'Priya Raman',
    signature_type: 'typed',
    ip_address: '203.0.113.24',
    signed_at: signedAt,
    is_address_proved: true,
  }
  for (const contract of [
    {
      ...pdf,
      name: 'Sponsor agreement',
      type: 'MSA',
      status: 'signed',
      signedAt,
      signers: [{ name: 'Priya Raman', email: 'priya@example.com', ...evidence }],
    },
    {
      ...pdf,
      name: 'Mutual NDA',
      type: 'NDA',
      status: 'sent',
      signers: [{ name: 'Tomas Berg', email: 'tomas@example.com' }],
    },
    { ...pdf, name: 'Speaker release', type: 'general', status: 'draft' },
    {
      ...pdf,
      name: 'Spring workshop',
      type: 'SOW',
      status: 'expired',
      signers: [{ name: 'Lea Fontaine', email: 'lea@example.com' }],
    },
  ])
    records.of(UPLOADED_CONTRACTS).create({ ...contract, ownerId })
}
