import type { ReactNode } from 'react'
import { ScreenPlaceholder } from './ScreenPlaceholder'

interface NeedsPartProps {
  title: string
  part: { loading: boolean; known: boolean; warning: string; reload: () => unknown }
  children: ReactNode
}

/** Holds back what would show, or write back, a default in place of a part that is not read. */
export function NeedsPart({ title, part, children }: NeedsPartProps) {
  if (!part.loading && part.known) return children
  return <ScreenPlaceholder part title={title} error={part.warning} onRetry={part.reload} />
}
