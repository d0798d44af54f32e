const LINE_WIDTHS = ['80%', '95%', '70%', '85%']

/** Stands in for an editor that is still being made. */
export function EditorSkeleton() {
  return (
    <div className="editor-skeleton-wrapper">
      <div className="editor-skeleton-content">
        <div className="editor-skeleton-line editor-skeleton-title" />
        {LINE_WIDTHS.map((width) => (
          <div key={width} className="editor-skeleton-line editor-skeleton-text" style={{ width }} />
        ))}
      </div>
    </div>
  )
}
