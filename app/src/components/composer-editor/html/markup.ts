import { Fragment, isValidElement, type ReactNode } from 'react';

/** Elements without content, which are closed where they begin. */
const VOID_ELEMENTS = new Set(['br', 'img', 'hr']);

const ATTRIBUTES: Readonly<Record<string, string>> = {
  className: 'class',
  spellCheck: 'spellcheck',
  contentEditable: 'contenteditable',
  cellPadding: 'cellpadding',
  cellSpacing: 'cellspacing',
  colSpan: 'colspan',
};

interface ElementProps {
  readonly children?: ReactNode;
  readonly dangerouslySetInnerHTML?: { readonly __html: string };
  readonly style?: Readonly<Record<string, string | undefined>>;
  readonly [attribute: string]: unknown;
}

/**
 * The plain markup of elements, without components. React's own way of writing a page adds requests
 * to load its pictures ahead, which have no place in a message.
 */
export function markupOf(node: ReactNode): string {
  if (Array.isArray(node)) return node.map(markupOf).join('');
  if (node === null || node === undefined || typeof node === 'boolean') return '';
  if (!isValidElement<ElementProps>(node)) return escaped(String(node));
  const { type, props } = node;
  const { children, dangerouslySetInnerHTML: html, ...attributes } = props;
  const content = html?.__html ?? markupOf(children);
  if (type === Fragment) return content;
  const start = `<${type}${Object.entries(attributes).map(writtenAttribute).join('')}`;
  return VOID_ELEMENTS.has(type as string) ? `${start}/>` : `${start}>${content}</${type}>`;
}

function writtenAttribute([name, value]: [string, unknown]): string {
  if (value === undefined || value === null) return '';
  const text = name === 'style' ? writtenStyle(value as NonNullable<ElementProps['style']>) : value;
  return ` ${ATTRIBUTES[name] ?? name}="${escaped(String(text)).replaceAll('"', '&quot;')}"`;
}

const writtenStyle = (style: NonNullable<ElementProps['style']>) =>
  Object.entries(style)
    .flatMap(([name, value]) => {
      if (value === undefined) return [];
      const property = name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`);
      // Somebody's colour must not bring a picture along that tells when it is looked at.
      return `${property}:${value.split(';')[0]}`;
    })
    .join(';');

const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
