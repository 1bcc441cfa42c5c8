/*
 * Keeps a lead form open for as long as the unfinishedLead store holds one. Answers go out through
 * the submit function stored with it, and closing empties the store, which removes the form.
 */
import { useLive } from '@/lib/live/useLive'
import LeadCaptureStageForm from './LeadCaptureStageForm'
import { unfinishedLead } from './unfinishedLead'

/** A lead form outside its session, over the whole page. */
export default function LateLead() {
  const lead = useLive(unfinishedLead)
  if (!lead) return null
  const { element, entries, submit } = lead
  const stage = { view: 'attendee', isPlaybackAuthority: false, actions: { submitLead: submit } } as const
  return (
    <div className="fixed inset-0 z-40 text-left">
      <LeadCaptureStageForm
        element={element}
        isStaged={false}
        stage={stage}
        entered={entries}
        onClose={() => unfinishedLead.set(null)}
      />
    </div>
  )
}
