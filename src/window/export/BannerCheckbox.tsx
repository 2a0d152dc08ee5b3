import { APP_NAME, BANNER_TEXT } from '../../shared/brand.ts';
import { Check } from '../kit/Check.tsx';

interface BannerCheckboxProps {
  /** Anything but false shows the banner. */
  value: boolean | undefined;
  onChange: (shown: boolean) => void;
  /** Without a title page, the mark stands on the copyright page. */
  titlePage?: boolean;
}

/** Whether an export carries the program's mark, with a link to its page. */
export const BannerCheckbox = ({ value, onChange, titlePage = true }: BannerCheckboxProps) => (
  <Check
    checked={value !== false}
    onChange={onChange}
    title={`The ${APP_NAME} logo, with a link to the ${APP_NAME} web page`}
  >
    “{BANNER_TEXT}” logo and link on the {titlePage ? 'title' : 'copyright'} page
  </Check>
);
