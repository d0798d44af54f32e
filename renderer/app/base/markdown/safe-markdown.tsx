import { createContext, useContext, useMemo, type ComponentProps, type ComponentType } from 'react'
import Markdown, { type Components, type Options } from 'react-markdown'
import rehypeRaw from 'rehype-raw'
import rehypeSanitize, { defaultSchema } from 'rehype-sanitize'
import remarkGfm from 'remark-gfm'
import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { isTooIntricate } from './is-too-intricate.ts'
import { limitRawTags } from './limit-raw-tags.ts'
import { LongText } from './long-text.tsx'
import './markdown.css'

const REMARK_PLUGINS = [remarkGfm]
/** These load a picture without an `img` element, through which every picture has to pass. */
const OTHER_PICTURE_TAGS = ['picture', 'source']
const IsInLink = createContext(false)

type Link = ComponentType<Pick<ComponentProps<'a'>, 'href' | 'children'>>

/** What a text's HTML may hold besides the usual harmless elements. */
interface AllowedHtml {
  tagNames?: string[]
  spanAttributes?: string[]
}

interface SafeMarkdownProps {
  text: string
  /** Keep its identity. A link is always the caller's own: a plain one would lead the window away. */
  components: Omit<Components, 'a'> & { a: Link }
  /** Keep its identity. Without it, HTML in the text is shown as it is written. */
  html?: AllowedHtml
}

/** Markdown from outside, which can neither run nor load anything by itself. Its look comes from a parent with the class "markdown". */
export function SafeMarkdown({ text, components, html }: SafeMarkdownProps) {
  const rehypePlugins = useMemo(
    (): Options['rehypePlugins'] => html && [[limitRawTags, { own: html.tagNames }], rehypeRaw, [rehypeSanitize, schemaWith(html)]],
    [html]
  )
  const allComponents = useMemo(
    (): Components => ({ table: Table, input: Checkbox, img: pictureWith(components.a), ...components, a: linkWith(components.a) }),
    [components]
  )
  if (isTooIntricate(text)) return <LongText text={text} />
  return (
    <Markdown remarkPlugins={REMARK_PLUGINS} rehypePlugins={rehypePlugins} components={allComponents}>
      {text}
    </Markdown>
  )
}

function schemaWith({ tagNames = [], spanAttributes = [] }: AllowedHtml): typeof defaultSchema {
  return {
    ...defaultSchema,
    strip: ['script', 'style'],
    tagNames: [...defaultSchema.tagNames!.filter((name) => !OTHER_PICTURE_TAGS.includes(name)), ...tagNames],
    attributes: { ...defaultSchema.attributes, span: spanAttributes }
  }
}

function linkWith(Link: Link): Link {
  return function OuterLink(props) {
    return (
      <IsInLink value>
        <Link {...props} />
      </IsInLink>
    )
  }
}

/** A picture loads without a click, and its address could carry the user's data to any host. Only the web app's are shown. */
function pictureWith(Link: Link) {
  return function Picture({ src, alt }: ComponentProps<'img'>) {
    const isInLink = useContext(IsInLink)
    const url = src && URL.canParse(src, WEBAPP_URL || undefined) ? new URL(src, WEBAPP_URL || undefined) : undefined
    const label = alt || url?.host
    if (url?.origin === WEBAPP_URL) return <img src={url.href} alt={alt} />
    // One click on a link within a link would open both.
    return isInLink ? label : <Link href={url?.href}>{label}</Link>
  }
}

/** Of a task list. Within other HTML it may have been given content, which no such element can hold. */
function Checkbox({ checked }: ComponentProps<'input'>) {
  return <input type="checkbox" disabled checked={checked ?? false} readOnly />
}

function Table({ children }: ComponentProps<'table'>) {
  return (
    <div className="overflow-x-auto rounded-card border">
      <table className="w-full text-table-cell">{children}</table>
    </div>
  )
}
