import { Refusal } from './answer.ts';

type Selection = Map<string, Selection | undefined>;

/** The parts of an answer that a request asks for: `nextPageToken,files(id,name)`, `files/id` or `*`. */
export function selectFields(value: unknown, fields: string): unknown {
  return pick(value, parse(fields), fields);
}

function pick(value: unknown, wanted: Selection | undefined, fields: string): unknown {
  if (!wanted || wanted.has('*')) return value;
  if (Array.isArray(value)) return value.map((item) => pick(item, wanted, fields));
  if (typeof value !== 'object' || !value) throw invalid(fields);
  const all = value as Record<string, unknown>;
  return Object.fromEntries(
    [...wanted].flatMap(([name, inner]) => {
      if (!(name in all)) throw invalid(name);
      return all[name] === undefined ? [] : [[name, pick(all[name], inner, name)]];
    }),
  );
}

function parse(fields: string): Selection {
  const marks = fields.match(/[\w*]+|[(),/]|\S/g) ?? [];
  let at = 0;
  const list = (): Selection => {
    const selection: Selection = new Map();
    do {
      const name = marks[at++];
      if (!name || !/^[\w*]+$/.test(name)) throw invalid(fields);
      selection.set(name, inner());
    } while (marks[at] === ',' && ++at);
    return selection;
  };
  const inner = (): Selection | undefined => {
    if (marks[at] === '/') {
      at++;
      const name = marks[at++] ?? '';
      return new Map([[name, inner()]]);
    }
    if (marks[at] !== '(') return undefined;
    at++;
    const selection = list();
    if (marks[at++] !== ')') throw invalid(fields);
    return selection;
  };
  const selection = list();
  if (at < marks.length) throw invalid(fields);
  return selection;
}

const invalid = (fields: string) => new Refusal(400, 'invalidParameter', `Invalid field selection ${fields}`, 'fields');
