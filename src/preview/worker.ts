// The thread that reads the document.
import 'pdfjs-dist/build/pdf.worker.min.mjs';
