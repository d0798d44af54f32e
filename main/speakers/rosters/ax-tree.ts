import type { AxNode } from '#native/meeting-ax/meeting-ax-module.ts'

/** The first node, depth first, that passes the test. */
export function findFirst(node: AxNode, test: (node: AxNode) => unknown): AxNode | undefined {
  if (test(node)) return node
  for (const child of node.children) {
    const found = findFirst(child, test)
    if (found) return found
  }
  return undefined
}

export function subtreeHas(node: AxNode, test: (node: AxNode) => unknown): boolean {
  return findFirst(node, test) !== undefined
}

/** All that `read` makes of the nodes, depth first. Below a node of which it makes something, the walk doesn't go on. */
export function collect<Found>(nodes: AxNode[], read: (node: AxNode) => Found | undefined): Found[] {
  const all: Found[] = []
  walk(nodes, (node) => {
    const found = read(node)
    if (found !== undefined) all.push(found)
    return found !== undefined
  })
  return all
}

/** Visits the nodes depth first, but not those below one for which the visitor answers true. */
export function walk(nodes: AxNode[], visit: (node: AxNode) => boolean | void): void {
  for (const node of nodes) if (!visit(node)) walk(node.children, visit)
}

export function hasClass(node: AxNode, name: string): boolean {
  return node.classes?.includes(name) ?? false
}
