/**
 * The commands that a formula may have where a program compiles it: signs, and how they are set. None of them reads or writes
 * files, changes how a text is read, or makes the name of a command out of one that it is given.
 */
export const FORMULA_COMMANDS: ReadonlySet<string> = new Set(
  (
    'A AA aa above abs acute AE ae alef alefsym aleph allowbreak Alpha alpha amalg And angl angle approx approxcolon ' +
    'approxcoloncolon approxeq arccos arcctg arcsin arctan arctg arg argmax argmin arraycolsep arrayrulewidth ' +
    'arraystretch Arrowvert arrowvert ast asymp atop Aut B b backepsilon backprime backsim backsimeq backslash bar ' +
    'barwedge Bbb Bbbk bcancel because Beta beta beth between bf bfseries Big big bigcap bigcirc bigcup Bigg bigg ' +
    'Biggl biggl Biggm biggm Biggr biggr Bigl bigl Bigm bigm bigodot bigoplus bigotimes Bigr bigr bigsqcap bigsqcup ' +
    'bigstar bigtimes bigtriangledown bigtriangleup biguplus bigvee bigwedge binom blacklozenge blacksquare ' +
    'blacktriangle blacktriangledown blacktriangleleft blacktriangleright bm bmod bold boldmath boldsymbol bot ' +
    'bowtie Box boxdot boxed boxminus boxplus boxtimes Bra bra brace bracevert brack Braket braket breve buildrel ' +
    'bull bullet Bumpeq bumpeq C c cal cancel Cap cap cases CC cdot cdotp cdots centerdot cfrac ch char check ' +
    'checkmark Chi chi choose circ circeq circlearrowleft circlearrowright circledast circledcirc circleddash ' +
    'circledR circledS clap cline clubs clubsuit cnums colon Colonapprox colonapprox coloncolon coloncolonapprox ' +
    'coloncolonequals coloncolonminus coloncolonsim Coloneq coloneq Coloneqq coloneqq colonequals colonminus ' +
    'Colonsim colonsim color colorbox complement Complex cong coprod copyright Corr cos cosec cosh cot cotg coth Cov ' +
    'cr csc ctg cth Cup cup curl curlyeqprec curlyeqsucc curlyvee curlywedge curvearrowleft curvearrowright D d ' +
    'dabar dag Dagger dagger daleth Darr dArr darr dashleftarrow dashrightarrow dashv dbinom dblcolon dd ddag ' +
    'ddagger ddddot dddot ddot ddots defeq deg degree Delta delta det dfrac diag diagdown diagup Diamond diamond ' +
    'diamonds diamondsuit digamma dim displaylimits displaystyle div divideontimes dot Doteq doteq doteqdot dotplus ' +
    'dots dotsb dotsc dotsi dotsm dotso dotsx doublebarwedge doublecap doublecup Downarrow downarrow downdownarrows ' +
    'downharpoonleft downharpoonright dt dx E e EE ell em emph empty emptyset End enskip enspace ensuremath eps ' +
    'Epsilon epsilon eqalign eqcirc Eqcolon eqcolon eqdef Eqqcolon eqqcolon eqref eqsim eqslantgtr eqslantless ' +
    'equalscolon equalscoloncolon equiv erf Eta eta eth exist exists exp F f fallingdotseq fbox fboxsep fcolorbox FF ' +
    'Finv flat footnotesize forall frac frak framebox frown G g Gal Game Gamma gamma gcd ge genfrac geq geqq ' +
    'geqslant gets gg ggg gggtr gimel gnapprox gneq gneqq gnsim grad grave gt gtrapprox gtrdot gtreqless gtreqqless ' +
    'gtrless gtrsim gvertneqq H h Harr hArr harr hat hbar hbox hdashline hdotsfor hearts heartsuit hfil hfill ' +
    'hfilneg hline Hom hom hookleftarrow hookrightarrow hphantom hskip hslash hspace hss Huge huge I i Id id ' +
    'idotsint iff iiiint iiint iint Im image imageof imath implied impliedby implies in inf infin infty injlim inner ' +
    'int intercal intertext intop Iota iota ip isin it itshape J j jmath Join joinrel jot K k Kappa kappa ker kern ' +
    'Ket ket KK L l label Lambda lambda land lang langle LARGE Large large Larr lArr larr LaTeX lBrace lbrace lbrack ' +
    'lceil lcm ldotp ldots le leadsto left Leftarrow leftarrow leftarrowtail leftharpoondown leftharpoonup ' +
    'leftleftarrows Leftrightarrow leftrightarrow leftrightarrows leftrightharpoons leftrightsquigarrow leftroot ' +
    'leftthreetimes leq leqq leqslant lessapprox lessdot lesseqgtr lesseqqgtr lessgtr lesssim lfloor lg lgroup lhd ' +
    'lhook lightning lim liminf limits limsup ll llap llbracket llcorner Lleftarrow lll llless lmoustache ln ' +
    'lnapprox lneq lneqq lnot lnsim log long Longleftarrow longleftarrow Longleftrightarrow longleftrightarrow ' +
    'Longmapsto longmapsto Longrightarrow longrightarrow looparrowleft looparrowright lor lower lozenge lparen lq ' +
    'Lrarr lrArr lrarr lrcorner Lsh lt ltimes lVert lvert lvertneqq M m makebox maltese mapsto mapstochar mathbb ' +
    'mathbf mathbfcal mathbfup mathbin mathcal mathchoice mathclap mathclose mathdollar mathds mathellipsis mathfrak ' +
    'mathinner mathit mathllap mathnormal mathop mathopen mathord mathparagraph mathpunct mathrel mathring mathrlap ' +
    'mathrm mathscr mathsection mathsf mathsfbf mathsfit mathsterling mathstrut mathsurround mathtt mathunderscore ' +
    'mathup matrix max mbox mdseries measuredangle medmuskip medspace mho mid middle min minuscolon minuscoloncolon ' +
    'mkern mod models mp mskip mspace Mu mu multicolumn multimap N n nabla natnums natural ncong ne nearrow neg ' +
    'negmedspace negthickspace negthinspace neq newline nexists ngeq ngeqq ngeqslant ngtr ni nicefrac ' +
    'nLeftarrow nleftarrow nLeftrightarrow nleftrightarrow nleq nleqq nleqslant nless nmid NN nobreak nobreakspace ' +
    'nolimits nonumber norm normalfont normalsize not notag notin notni nparallel nprec npreceq nRightarrow ' +
    'nrightarrow nshortmid nshortparallel nsim nsubseteq nsubseteqq nsucc nsucceq nsupseteq nsupseteqq ntriangleleft ' +
    'ntrianglelefteq ntriangleright ntrianglerighteq Nu nu nulldelimiterspace nVDash nVdash nvDash nvdash nwarrow O ' +
    'o odot OE oe of oiiint oiint oint ointctrclockwise ointop Omega omega Omicron omicron ominus operator ' +
    'operatorname operatornamewithlimits oplus origof oslash otimes over overbrace overbracket overgroup ' +
    'overleftarrow overleftharpoon overleftrightarrow overline overlinesegment overparen Overrightarrow ' +
    'overrightarrow overrightharpoon overset overunderset owns P p parallel partial perp phantom Phi phi Pi pi ' +
    'pitchfork plim plusmn pm pmatrix pmb pmod pod pounds PP Pr prec precapprox preccurlyeq preceq precnapprox ' +
    'precneqq precnsim precsim prescript prime prod projlim propto Psi psi Q q QQ qquad quad R r ' +
    'raise raisebox rang rangle rank Rarr rArr rarr ratio rBrace rbrace rbrack rceil Re real Reals reals ref relax ' +
    'Relbar relbar restriction rfloor rgroup rhd Rho rho rhook right Rightarrow rightarrow ' +
    'rightarrowtail rightharpoondown rightharpoonup rightleftarrows rightleftharpoons rightrightarrows ' +
    'rightsquigarrow rightthreetimes risingdotseq rlap rlh rm rmfamily rmoustache root rot rparen rq RR rrbracket ' +
    'Rrightarrow Rsh rtimes rule rVert rvert S s scriptscriptstyle scriptsize scriptstyle scshape sdot searrow sec ' +
    'sect Set set setlength setminus sf sffamily sfrac sgn sh sharp shortintertext shortmid shortparallel sideset ' +
    'Sigma sigma sign sim simcolon simcoloncolon simeq sin sinh skew slshape small smallfrown smallint smallmatrix ' +
    'smallsetminus smallsmile smash smile sout space spades spadesuit Spec sphericalangle sqcap sqcup sqiint sqrt ' +
    'sqrtsign sqsubset sqsubseteq sqsupset sqsupseteq square ss stackrel star strut sub sube Subset subset subseteq ' +
    'subseteqq subsetneq subsetneqq substack succ succapprox succcurlyeq succeq succnapprox succneqq succnsim ' +
    'succsim sum sup supe supp Supset supset supseteq supseteqq supsetneq supsetneqq surd swarrow symbf symit symrm ' +
    'T t tag tan tanh Tau tau tbinom TeX text textasciicircum textasciitilde textbackslash textbar textbardbl textbf ' +
    'textbraceleft textbraceright textcircled textcolor textcopyright textdagger textdaggerdbl textdegree textdollar ' +
    'textellipsis textemdash textendash textgreater textit textless textmd textnormal textquotedblleft ' +
    'textquotedblright textquoteleft textquoteright textregistered textrm textsc textsf textsl textsterling ' +
    'textstyle textsubscript textsuperscript texttt textunderscore textup tfrac tg th therefore Theta theta thetasym ' +
    'thickapprox thickmuskip thicksim thickspace thinmuskip thinspace tilde times tiny to top Tr tr triangle ' +
    'triangledown triangleleft trianglelefteq triangleq triangleright trianglerighteq tt ttfamily twoheadleftarrow ' +
    'twoheadrightarrow U u Uarr uArr uarr ulcorner unboldmath underbar underbrace underbracket undergroup ' +
    'underleftarrow underleftrightarrow underline underlinesegment underparen underrightarrow underset unlhd unrhd ' +
    'Uparrow uparrow Updownarrow updownarrow upharpoonleft upharpoonright uplus uproot upshape Upsilon upsilon ' +
    'upuparrows urcorner utilde V v Var varbigtriangledown varbigtriangleup varcoppa varDelta varepsilon varGamma ' +
    'varinjlim varkappa varLambda varliminf varlimsup varnothing varointclockwise varOmega varPhi varphi varPi varpi ' +
    'varprojlim varpropto varPsi varrho varSigma varsigma varsubsetneq varsubsetneqq varsupsetneq varsupsetneqq ' +
    'varTheta vartheta vartriangle vartriangleleft vartriangleright varUpsilon varvdots varXi vcentcolon vcenter ' +
    'Vdash vDash vdash vdots vec vect vee veebar Vert vert vline vphantom vss Vvdash W w wedge weierp widecheck ' +
    'widehat widetilde wp wr X x xcancel xhookleftarrow xhookrightarrow Xi xi xLeftarrow xleftarrow xleftequilibrium ' +
    'xleftharpoondown xleftharpoonup xLeftrightarrow xleftrightarrow xleftrightharpoons xlongequal xmapsto ' +
    'xRightarrow xrightarrow xrightequilibrium xrightharpoondown xrightharpoonup xrightleftarrows xrightleftharpoons ' +
    'xtofrom xtwoheadleftarrow xtwoheadrightarrow Y y yen Z z Zeta zeta ZZ'
  ).split(' '),
)

/** `\begin` makes a command of their names. */
export const FORMULA_ENVIRONMENTS: ReadonlySet<string> = new Set(
  (
    'align alignat aligned alignedat array bmatrix bsmallmatrix Bmatrix Bsmallmatrix cases CD darray dcases drcases ' +
    'eqnarray equation flalign gather gathered lgathered matrix multline multlined pmatrix psmallmatrix rcases rgathered ' +
    'smallmatrix split subarray vmatrix vsmallmatrix Vmatrix Vsmallmatrix'
  ).split(' '),
)
