import { ArrowLeft } from 'lucide-react'
import { Link } from 'react-router'
import { createPageUrl } from '@/lib/links/pageUrl'
import { Button } from '../ui/Button'

/** The bar over a page that stands outside the console; it leads back there. */
export const WayBack = ({ label }: { label: string }) => (
  <nav className="border-b bg-sidebar px-2 py-2 sm:px-4">
    <Button asChild variant="ghost" size="sm">
      <Link to={createPageUrl('Dashboard')}>
        <ArrowLeft aria-hidden />
        {label}
      </Link>
    </Button>
  </nav>
)
