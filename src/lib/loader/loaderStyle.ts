/**
 * Builds the CSS that draws, places and moves the loaders, in parts that are joined into one text.
 * Colors are custom properties on the container, which the f- and s- classes of the pictures read;
 * layouts set --sl-size, which the scene takes as its width; motions combine --sl-t from the
 * container with --i from the drawing. The reduced-motion part must stay last, because its rules
 * win over equally specific ones only by order. Joining removes every line break with the
 * indentation after it, so a line may break only where CSS needs no space.
 */
const COLORS = `
.sl,.sl-backdrop{
  --sl-primary:#8b4dff;--sl-accent:#67e8f9;--sl-live:#ff4d5e;--sl-ink:#eef1fb;--sl-shade:rgba(7,12,30,.42);
  --sl-text:#f1f5f9;--sl-soft:rgba(203,213,225,.72);--sl-track:rgba(255,255,255,.1);
  --sl-sky:#020817;--sl-ground:#07111f;--sl-glow:22%;
}
.sl[data-sl-tone=light],.sl-backdrop[data-sl-tone=light]{
  --sl-primary:#7c3aed;--sl-accent:#0891b2;--sl-ink:#1e293b;--sl-shade:rgba(255,255,255,.6);
  --sl-text:#0f172a;--sl-soft:rgba(51,65,85,.78);--sl-track:rgba(15,23,42,.1);
  --sl-sky:#fff;--sl-ground:#f1f5f9;--sl-glow:10%;
}
.sl[data-sl-brand=neutral],.sl-backdrop[data-sl-brand=neutral]{--sl-primary:#8492ab;--sl-accent:#dbe3f0}
.sl[data-sl-tone=light][data-sl-brand=neutral],.sl-backdrop[data-sl-tone=light][data-sl-brand=neutral]{
  --sl-primary:#64748b;--sl-accent:#94a3b8;
}
.sl-svg .f-ink{fill:var(--sl-ink)}.sl-svg .f-primary{fill:var(--sl-primary)}.sl-svg .f-accent{fill:var(--sl-accent)}
.sl-svg .f-shade{fill:var(--sl-shade)}.sl-svg .f-live{fill:var(--sl-live)}
.sl-svg .s-ink{stroke:var(--sl-ink)}.sl-svg .s-primary{stroke:var(--sl-primary)}.sl-svg .s-accent{stroke:var(--sl-accent)}
.sl-svg .s-shade{stroke:var(--sl-shade)}.sl-svg .s-live{stroke:var(--sl-live)}
.sl-svg [class*=s-]{stroke-linecap:round;stroke-linejoin:round}
`

/**
 * The variants follow .sl because they override its size and direction at equal specificity. On a
 * screen 390px wide a full-screen picture measures about 242px; from about 413px on, the limit of
 * 256px holds. The page variant gives its minimum height twice, so that a browser without dvh
 * drops the second and keeps the first. The last rule hides all scenes of the splash until
 * data-sl-pick is set; its id is written out here and must match LOADER_SPLASH_ID.
 */
const LAYOUTS = `
.sl{
  --sl-size:132px;box-sizing:border-box;display:flex;flex-direction:column;align-items:center;justify-content:center;
  color:var(--sl-text);text-align:center;
  font-family:var(--halvo-brand-font-family,Inter,ui-sans-serif,system-ui,sans-serif);
}
.sl-scene{display:block;flex:none;width:var(--sl-size);line-height:0}
.sl-svg{display:block;width:100%;height:auto;aspect-ratio:4/3;overflow:visible}
.sl--screen,.sl--page{--sl-size:min(62vw,256px);gap:18px;padding:24px}
.sl--screen{position:fixed;inset:0;z-index:40}
.sl--screen,.sl-backdrop{
  background:radial-gradient(ellipse 90% 62% at 50% 0,color-mix(in srgb,var(--sl-primary) var(--sl-glow),transparent),transparent 72%),
    linear-gradient(var(--sl-sky),var(--sl-ground));
}
.sl--page{width:100%;min-height:max(20rem,calc(100vh - 2*var(--sl-top,20vh)));min-height:max(20rem,calc(100dvh - 2*var(--sl-top,20dvh)))}
.sl--panel{width:100%;gap:14px;padding:28px 16px}
.sl--compact{--sl-size:76px;width:100%;gap:8px;padding:14px 12px}
.sl--inline{--sl-size:40px;flex-direction:row;justify-content:flex-start;gap:10px;text-align:left}
.sl--bare{display:inline-flex;vertical-align:middle}
#sl-boot:not([data-sl-pick]) .sl-scene{display:none}
`

/**
 * The detail's margin needs !important because ".sl-words p" is more specific and would reset it.
 * The rail's moving bar is 42% wide and shifts by percentages of its own width: from -105%, just
 * outside the left edge, to 245%, about 111px in a rail of 108px. It is out of sight at both ends,
 * so its restart doesn't show.
 */
const WORDS = `
.sl-words{display:flex;flex-direction:column;align-items:center;min-width:0;max-width:28rem}
.sl-words p{margin:0;overflow-wrap:anywhere}
.sl-copy{
  font-size:1rem;line-height:1.4;font-weight:600;letter-spacing:-.01em;text-wrap:balance;
  animation:sl-copy .36s cubic-bezier(.22,1,.36,1) both;
}
.sl-copy--still{animation:none}
.sl-detail{margin-top:4px!important;font-size:.8125rem;line-height:1.5;color:var(--sl-soft)}
.sl-rail{position:relative;overflow:hidden;flex:none;width:108px;height:4px;margin-top:14px;border-radius:4px;background:var(--sl-track)}
.sl-rail::after{
  content:"";position:absolute;inset:0 auto 0 0;width:42%;border-radius:inherit;
  background:linear-gradient(90deg,var(--sl-primary),var(--sl-accent));
  animation:sl-sweep 1.5s cubic-bezier(.45,0,.55,1) var(--sl-t,0ms) infinite;
}
.sl-sr{position:absolute;width:1px;height:1px;margin:-1px;overflow:hidden;clip-path:inset(50%);white-space:nowrap}
.sl--screen .sl-copy,.sl--page .sl-copy{font-size:1.25rem}
.sl--compact .sl-copy,.sl--inline .sl-copy{font-size:.8125rem;font-weight:500;letter-spacing:0}
.sl--compact .sl-detail,.sl--inline .sl-detail{font-size:.75rem}
.sl--inline .sl-words{align-items:flex-start}
@media (max-width:480px){
  .sl--screen .sl-words,.sl--page .sl-words{min-height:calc(4.6rem + 20px);justify-content:flex-start}
}
`

/**
 * The shared rule alternates and takes its phase from --sl-t; each class adds a name and a
 * duration, and those that end as they began run one way. Every period must divide the 12s loop:
 * m-pan takes 2s each way, so 4s. Bars start ahead by --i, while waves follow one another, with
 * 1.5s taken off so that the third still begins at -1.1s instead of waiting. Pivots in px are
 * picture coordinates and need view-box. Entering loaders stay invisible for .14s; a full-screen
 * one shows its background at once and fades in only its children.
 */
const MOTION = `
.sl-svg [class*=m-]{animation:0s ease-in-out var(--sl-t,0ms) infinite alternate;transform-box:fill-box;transform-origin:center}
.sl-svg .m-breathe{animation-name:sl-breathe;animation-duration:3s}
.sl-svg .m-bar{animation-name:sl-bar;animation-duration:.6s;animation-delay:calc(var(--sl-t,0ms) - var(--i)*170ms)}
.sl-svg .m-bounce{animation-name:sl-bounce;animation-duration:1.2s;animation-direction:normal;transform-box:view-box;transform-origin:80px 92px}
.sl-svg .m-shadow{animation-name:sl-shadow;animation-duration:1.2s;animation-direction:normal}
.sl-svg .m-blink{animation-name:sl-blink;animation-duration:1.2s;animation-direction:normal;animation-timing-function:steps(1)}
.sl-svg .m-pan{animation-name:sl-pan;animation-duration:2s;transform-box:view-box;transform-origin:76px 84px}
.sl-svg .m-beam{animation-name:sl-beam;animation-duration:1.5s}
.sl-svg .m-twinkle{animation-name:sl-twinkle;animation-duration:1.2s;animation-delay:calc(var(--sl-t,0ms) - var(--i)*450ms)}
.sl-svg .m-reel{
  animation-name:sl-reel;animation-duration:3s;animation-direction:normal;animation-timing-function:linear;
  animation-delay:calc(var(--sl-t,0ms) - var(--i)*500ms);
}
.sl-svg .m-track{animation-name:sl-track;animation-duration:3s;transform-box:view-box;transform-origin:52px 72px}
.sl-svg .m-wave{
  animation-name:sl-wave;animation-duration:1.5s;animation-direction:normal;
  animation-delay:calc(var(--sl-t,0ms) + var(--i)*200ms - 1.5s);
}
.sl-svg .m-float{animation-name:sl-float;animation-duration:3s}
.sl--enter{animation:sl-enter .26s .14s both}
.sl--screen.sl--enter{animation:none}
.sl--screen.sl--enter>*{animation:sl-enter .26s .14s both}
@keyframes sl-breathe{from{transform:scale(.94)}to{transform:scale(1.05)}}
@keyframes sl-bar{from{transform:scaleY(.3)}to{transform:none}}
@keyframes sl-bounce{
  0%,100%{transform:scale(1.05,.93)}14%{transform:scale(.97,1.04)}48%{transform:translateY(-9px)}82%{transform:scale(.98,1.03)}
}
@keyframes sl-shadow{0%,100%{transform:none;opacity:1}48%{transform:scaleX(.72);opacity:.5}}
@keyframes sl-blink{0%,100%{opacity:1}55%{opacity:.22}}
@keyframes sl-pan{from{transform:rotate(-7deg)}to{transform:rotate(5deg)}}
@keyframes sl-beam{from{opacity:.1}to{opacity:.26}}
@keyframes sl-twinkle{from{transform:scale(.35) rotate(-30deg);opacity:.25}to{transform:none;opacity:1}}
@keyframes sl-reel{to{transform:rotate(1turn)}}
@keyframes sl-track{from{transform:rotate(-6deg)}to{transform:rotate(6deg)}}
@keyframes sl-wave{0%,70%,100%{opacity:0}22%,38%{opacity:1}}
@keyframes sl-float{from{transform:rotate(-4deg)}to{transform:translateY(-7px) rotate(5deg)}}
@keyframes sl-sweep{from{transform:translateX(-105%)}to{transform:translateX(245%)}}
@keyframes sl-copy{from{transform:translateY(7px);opacity:0}}
@keyframes sl-enter{from{opacity:0}}
`

/**
 * Without animation each shape falls back to its plain style, so the beam gets an opacity from
 * within its usual range and the rail's bar fills the whole rail, dimmed. The live dot fades
 * softly instead of blinking; at 2s each way it still fits the loop. Entering keeps its delay but
 * hardly fades.
 */
const STILL = `
@media (prefers-reduced-motion:reduce){
  .sl-svg [class*=m-],.sl-copy,.sl-rail::after{animation:none}
  .sl-svg .m-beam{opacity:.2}
  .sl-svg .m-blink{animation:sl-pulse 2s ease-in-out infinite alternate}
  .sl-rail::after{width:100%;opacity:.55}
  .sl--enter,.sl--screen.sl--enter>*{animation-duration:.01s}
}
@keyframes sl-pulse{to{opacity:.4}}
`

/** One style sheet for the splash in the page shell and the loaders of the application. */
export const LOADER_STYLE = (COLORS + LAYOUTS + WORDS + MOTION + STILL).replace(/\n\s*/g, '')
