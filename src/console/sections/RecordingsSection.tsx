import { RecordingsLibrary } from '@/recordings/library/RecordingsLibrary'

/** The recordings library. The server says what the user may do with each recording. */
export default function RecordingsSection() {
  return <RecordingsLibrary embedded />
}
