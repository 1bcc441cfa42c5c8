import { type AnyRecord, cutText } from '@protocol/fields'
import { Fields } from '../../ground/http/fields'
import type { EntityWrite } from '../../workspace/entities/entityWrites'

const TEXTS = {
  name: 200,
  targetAudience: 40,
  emailSubject: 200,
  emailBody: 20_000,
  recordingUrl: 2_048,
  ctaText: 200,
  ctaUrl: 2_048,
  crmTag: 100,
}
const FLAGS = ['includeRecording', 'includeQaAnswers', 'syncToCrm']

/** What hosts write of a follow-up campaign, each field with its type. */
export function readCampaign(fields: Fields): AnyRecord {
  const texts = Object.entries(TEXTS).map(([name, longest]) => [name, cutText(fields.text(name), longest)])
  return {
    ...Object.fromEntries([...texts, ...FLAGS.map((name) => [name, fields.flag(name)])]),
    sendDelayHours: fields.number('sendDelayHours'),
  }
}

/** A change of a campaign. One with a wrong type would keep the whole list of its webinar from being shown. */
export function reviseCampaign({ content }: EntityWrite): AnyRecord {
  const written = Object.entries(readCampaign(new Fields(content))).filter(([name]) => name in content)
  return { ...content, ...Object.fromEntries(written) }
}
