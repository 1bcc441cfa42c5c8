/*
 * Runs addRandomUuid on import, before scripts that load later.
 */
import { addRandomUuid } from '@/lib/guards/randomUuid'

addRandomUuid()
