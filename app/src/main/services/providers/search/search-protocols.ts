// Each provider searches by a protocol of its own: the request, and where its answer holds text, sources and counts.
import { countOf, listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { type ContentPart, postJson, responsesContent } from '../chat-messages.ts';
import { openaiUsageDone } from '../provider-net.ts';
import type { ProviderTurn } from '../turn/provider-turn.ts';
import { outputParts, responsesText, type SourceItem, sourceItems } from './sources.ts';

/**
 * The two halves of a protocol belong together: `read` must understand what its own `request` asks
 * for. The answer is unchecked JSON, so `read` takes each field through `recordOf`, `listOf`,
 * `textOf` or `countOf` and does not rely on its shape.
 */
interface SearchProtocol {
  request(turn: ProviderTurn): readonly [url: string, init: RequestInit];
  read(answer: Readonly<Record<string, unknown>>): {
    readonly text: string;
    /** Why the answer ended, in the protocol's own word. */
    readonly end: unknown;
    readonly sources: readonly SourceItem[];
    /**
     * Undefined and a `used` of zero mean the same to the search turn: no usage is reported.
     */
    readonly counts:
      | { readonly used: number; readonly output?: number; readonly cached?: number }
      | undefined;
  };
}

const citationsIn = (annotations: unknown) =>
  listOf(annotations)
    .map(recordOf)
    .filter(({ type }) => type === 'url_citation');

/**
 * The system message stays in `input` among the others, in its place. The answer is read as
 * Responses output, with the sources taken from the annotations of its text parts.
 */
const xai: SearchProtocol = {
  request: ({ cfg, key, model, messages }) => [
    textOf(cfg.searchApiUrl),
    postJson(key, {
      model,
      input: messages.map(({ role, content }) => ({ role, content: responsesContent(content) })),
      tools: [{ type: 'web_search' }, { type: 'x_search' }],
      include: ['no_inline_citations'],
      stream: false,
    }),
  ],
  read({ output, usage, incomplete_details }) {
    const { input_tokens, output_tokens, input_tokens_details } = recordOf(usage);
    const cited = outputParts(output).flatMap(({ annotations }) => citationsIn(annotations));
    return {
      text: responsesText(output),
      end: recordOf(incomplete_details).reason,
      // Its titles are only the citations' numbers.
      sources: sourceItems(cited.map(({ url }) => ({ url }))),
      counts: {
        used: countOf(input_tokens),
        output: countOf(output_tokens),
        cached: countOf(recordOf(input_tokens_details).cached_tokens),
      },
    };
  },
};

/**
 * Gives a list, so that `flatMap` can drop an image that is no base64 data address. From
 * `data:image/png;base64,iVBO` the match takes the first 22 characters as `start` and `image/png`
 * as the type, which leaves `iVBO` as the data. An https address does not match and gives an empty
 * list.
 */
function geminiPart(part: ContentPart): object[] {
  if (part.type === 'text') return [{ text: part.text }];
  const [start, mime_type] = /^data:([^;,]+);base64,/.exec(part.image_url.url) ?? [];
  return start ? [{ inline_data: { mime_type, data: part.image_url.url.slice(start.length) } }] : [];
}

const gemini: SearchProtocol = {
  request({ cfg, key, model, messages }) {
    // The system text travels outside `contents`, which knows only the roles `user` and `model`.
    // It is taken from the first message alone; when that is missing or empty, this value is falsy
    // and the spread below adds nothing.
    const system = messages[0]?.role === 'system' && textOf(messages[0].content);
    const body = {
      contents: messages
        .filter(({ role }) => role !== 'system')
        .map(({ role, content }) => ({
          role: role === 'assistant' ? 'model' : 'user',
          parts: typeof content === 'string' ? [{ text: content }] : content.flatMap(geminiPart),
        })),
      tools: [{ google_search: {} }],
      ...(system && { system_instruction: { parts: [{ text: system }] } }),
    };
    // The key goes in a header: in the address it would reach error texts and logs.
    return [
      `${cfg.searchApiBase}${encodeURIComponent(model)}:generateContent`,
      postJson(key, body, 'x-goog-api-key'),
    ];
  },
  read({ candidates, usageMetadata }) {
    // Only the first candidate is read; with none, each field falls back to its empty value.
    const { content, groundingMetadata, finishReason } = recordOf(listOf(candidates)[0]);
    // A chunk that is no web page becomes an empty record here, and `sourceItems` then drops it
    // for want of an address.
    const pages = listOf(recordOf(groundingMetadata).groundingChunks).map((chunk) =>
      recordOf(recordOf(chunk).web),
    );
    const { promptTokenCount, candidatesTokenCount, thoughtsTokenCount, cachedContentTokenCount } =
      recordOf(usageMetadata);
    // Thinking is counted as output: 200 answer tokens and 50 thought tokens give an `output` of
    // 250.
    return {
      text: listOf(recordOf(content).parts)
        .map((part) => textOf(recordOf(part).text))
        .join(''),
      end: finishReason,
      sources: sourceItems(pages.map(({ title, uri }) => ({ title, url: uri }))),
      counts: {
        used: countOf(promptTokenCount),
        output: countOf(candidatesTokenCount) + countOf(thoughtsTokenCount),
        cached: countOf(cachedContentTokenCount),
      },
    };
  },
};

/**
 * Goes to the turn's usual chat address, but with the provider's search model in place of the
 * chosen one. For that reason the search turn bills it by a path of its own.
 */
const searchModel: SearchProtocol = {
  request: ({ cfg, apiUrl, key, messages }) => [
    apiUrl,
    postJson(key, { model: cfg.searchModel, messages, stream: false, web_search_options: {} }),
  ],
  // Here a citation keeps its title and address one level down, in `url_citation`, while xAI has
  // the address on the annotation itself.
  read({ choices, usage }) {
    const { message, finish_reason } = recordOf(listOf(choices)[0]);
    const { content, annotations } = recordOf(message);
    return {
      text: textOf(content),
      end: finish_reason,
      sources: sourceItems(citationsIn(annotations).map(({ url_citation }) => url_citation)),
      counts: openaiUsageDone(usage, 0),
    };
  },
};

/**
 * The keys are the words a provider's record uses in `search`, and `SearchMode` is derived from
 * them. A new protocol therefore needs just an entry here to become a valid mode.
 */
export const SEARCH_PROTOCOLS = {
  xai_search: xai,
  google_search: gemini,
  'search-model': searchModel,
} as const;
export type SearchMode = keyof typeof SEARCH_PROTOCOLS;
