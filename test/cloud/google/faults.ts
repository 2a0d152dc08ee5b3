import { type Answer, json, Refusal } from './answer.ts';
import { page } from './signIn.ts';

/** What a client can ask of Google. */
export const OPERATIONS = [
  'consent',
  'token',
  'about',
  'list',
  'meta',
  'download',
  'create',
  'begin upload',
  'update',
  'delete',
] as const;
export type Operation = (typeof OPERATIONS)[number];

/** Ways in which a request never reaches the Drive. */
const REFUSALS = {
  unauthorized: new Refusal(401, 'authError', 'Invalid Credentials', 'Authorization'),
  forbidden: new Refusal(403, 'insufficientFilePermissions', 'The user does not have sufficient permissions.'),
  'rate limit': new Refusal(403, 'userRateLimitExceeded', 'User Rate Limit Exceeded'),
  'drive full': new Refusal(403, 'storageQuotaExceeded', "The user's Drive storage quota has been exceeded."),
  'too many requests': new Refusal(429, 'rateLimitExceeded', 'Rate Limit Exceeded'),
  'server error': new Refusal(500, 'internalError', 'Internal Error'),
  'bad gateway': new Refusal(502, 'backendError', 'Bad Gateway'),
  unavailable: new Refusal(503, 'backendError', 'Backend Error'),
  'gateway timeout': new Refusal(504, 'backendError', 'Gateway Timeout'),
};

export const FAILURES = [
  ...(Object.keys(REFUSALS) as (keyof typeof REFUSALS)[]),
  /** The connection breaks before the request took effect. */
  'cut before',
  /** It took effect, and the connection breaks without an answer. */
  'cut after',
  /** It took effect, and the connection breaks in the middle of the answer. */
  'cut halfway',
  /** It took effect, and the answer is an error of the server. */
  'error after',
  /** The line is open, and nothing ever comes. */
  'silent',
  /** It took effect, and nothing ever comes. */
  'silent after',
  /** A download has one wrong byte. Any other answer is no JSON. */
  'wrong bytes',
  /** A network that wants a sign-in of its own answers everything with its page. */
  'other page',
  /** A list shows the Drive as it was at the list before it. */
  'late list',
  /** A list comes in another order. */
  'other order',
  /** The writer does not consent. */
  'denied',
] as const;
export type Failure = (typeof FAILURES)[number];

export interface Fault {
  how: Failure;
  /** Which requests it befalls; without this, all. */
  on?: Operation | Operation[];
  /** How many of these go well first. */
  after?: number;
  /** How many it then befalls: 1 without this, Infinity for all that follow. */
  times?: number;
}

const isRefusal = (how: Failure): how is keyof typeof REFUSALS => how in REFUSALS;

/** The answer of a request that does not take effect; undefined when it does. */
export function answerInstead(how: Failure | undefined, operation: Operation): Answer | undefined {
  if (how === 'other page') return page(200, 'Welcome to the hotel network. Please sign in.');
  if (!how || !isRefusal(how)) return undefined;
  const { answer, message } = REFUSALS[how];
  if (operation !== 'token') return answer;
  return json({ error: 'internal_failure', error_description: message }, answer.status);
}

export function spoiled(answer: Answer, operation: Operation): Answer {
  const body = Buffer.from(answer.body ?? []);
  const at = operation === 'download' ? body.length >> 1 : 0;
  if (body.length) body[at]! ^= 1;
  return { ...answer, body };
}

/** The faults that are ordered, each with what it still waits for. */
export class Faults {
  #waiting: Required<Fault>[] = [];

  add({ how, on = [...OPERATIONS], after = 0, times = 1 }: Fault): void {
    this.#waiting.push({ how, on, after, times });
  }

  clear(): void {
    this.#waiting = [];
  }

  /** What befalls this request. */
  next(operation: Operation): Failure | undefined {
    for (const fault of this.#waiting) {
      if (!fault.times || ![fault.on].flat().includes(operation)) continue;
      if (fault.after-- > 0) continue;
      fault.times--;
      return fault.how;
    }
    return undefined;
  }
}
