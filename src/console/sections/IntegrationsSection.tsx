/*
 * Renders the stream destination cards, which take no props from here.
 */
import { StreamDestinationCards } from '../integrations/stream-destinations/StreamDestinationCards'

export default function IntegrationsSection() {
  return <StreamDestinationCards />
}
