/*
 * Lays out label and value pairs as a definition list; the label is the React key, so labels must
 * differ.
 */
import type { ReactNode } from 'react'

export function ModelFacts({ rows }: { rows: readonly (readonly [label: string, value: ReactNode])[] }) {
  return (
    <dl className="model-facts">
      {rows.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  )
}
