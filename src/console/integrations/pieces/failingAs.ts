import { describeFailure } from '@/components/actions/useAction'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'

/** Runs a request, and tells its failure in a sentence that has `{error}` for the reason. Never rejects. */
export async function failingAs(sentence: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work()
  } catch (failure) {
    toast.error(translate(sentence, { error: describeFailure(translate, failure) }))
  }
}
