import { CodeFrame } from './code-frame'

interface MermaidBlockProps {
  children: string
  isDarkMode: boolean
  streaming?: boolean
}

export function MermaidBlock({ children: source }: MermaidBlockProps) {
  return (
    <CodeFrame label="mermaid" source={source}>
      <pre className="overflow-x-auto p-3 font-mono text-xs">{source}</pre>
    </CodeFrame>
  )
}
