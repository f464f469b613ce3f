interface SkeletonProps {
  /** The lines and boxes that will stand there, from top to bottom. */
  parts: readonly ('title' | 'text' | 'hint' | 'control')[]
}

/** Holds the place of what is still being read. Nothing of it is told to those who cannot see it. */
export function Skeleton({ parts }: SkeletonProps) {
  return (
    <div className="skeleton" aria-hidden>
      {parts.map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts never change their places.
        <span key={index} data-part={part} />
      ))}
    </div>
  )
}
