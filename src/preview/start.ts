import './document.ts';
import './style.css';

void import('./viewer.ts');
