import { readJson, textOf } from '../http/body';
import type { Answer, PersonExchange } from '../http/exchange';
import { Refusal } from '../http/refusal';

const PATIENCE = 20_000;

/**
 * POST /api/grammar/check: asks the LanguageTool server that whoever runs the service has named. The texts
 * of people's mail go nowhere else.
 */
export async function checkGrammar({ service, request }: PersonExchange): Promise<Answer> {
  const { grammarServer } = service.settings;
  // The client stops asking then.
  if (grammarServer === undefined) throw new Refusal(501, 'Nobody checks grammar here.');
  const { text, language } = await readJson(request);
  const body = new URLSearchParams({ text: textOf(text), language: textOf(language) || 'auto' });
  const unavailable = () => new Refusal(502, 'The grammar check does not answer.');
  const answer = await fetch(new URL('/v2/check', grammarServer), {
    method: 'POST',
    body,
    signal: AbortSignal.timeout(PATIENCE),
  }).catch(() => {
    throw unavailable();
  });
  if (answer.status === 429) throw new Refusal(429, 'The grammar check has too much to do.');
  const found = answer.ok ? ((await answer.json().catch(() => null)) as unknown) : null;
  const matches = (found as { matches?: unknown } | null)?.matches;
  if (!Array.isArray(matches)) throw unavailable();
  return { matches };
}
