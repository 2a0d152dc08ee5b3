import type { EntrySection } from '../../../shared/characters/types.ts';
import { FormattedText } from '../../ai/FormattedText.tsx';
import { portraitUrl } from '../../characters/portraitUrl.ts';
import { Icon } from '../../kit/Icon.tsx';
import type { CastPerson, LoadedCast } from './bookCast.ts';
import { IMPORTANCE_LABELS } from './personFacts.ts';

interface CardHeaderProps {
  cast: LoadedCast;
  person: CastPerson;
}

/** Who somebody is, in three lines beside their portrait. */
export function CardHeader({ cast, person }: CardHeaderProps) {
  const { name, aliases, importance, group, portrait, portraitAt } = person;
  const place = [IMPORTANCE_LABELS[importance], group].filter(Boolean).join(' · ');
  return (
    <header>
      <span className="portrait">
        {portrait ? (
          <img src={portraitUrl(cast.scope, { file: portrait, at: portraitAt })} alt="" />
        ) : (
          <Icon name="users" />
        )}
      </span>
      <div>
        <b>{name}</b>
        {place && <p className="caption">{place}</p>}
        {aliases.length > 0 && <p className="caption">Also: {aliases.join(', ')}</p>}
      </div>
    </header>
  );
}

export const CardFacts = ({ facts }: { facts: readonly EntrySection[] }) =>
  facts.length ? (
    <dl>
      {facts.map(({ heading, body }, at) => (
        <div key={at}>
          <dt>{heading}</dt>
          <dd>
            <FormattedText md={body} />
          </dd>
        </div>
      ))}
    </dl>
  ) : (
    <p className="muted">Nothing is established about them yet.</p>
  );
