
// What was typed and is not saved. A page keeps it when it is left, and offers it to whoever comes back: it puts in
// nothing by itself. Whether a save has arrived the server knows, and says so in each page that it makes.
Object.assign(HTRF_RowframeClass.prototype, {
    HasChanges() {
        return !this.bQueryMode && (!!this.typed || !!this.away || this.isChanged || this.rows.some(cells => cells[0].status % 2 == 1));
    },
    // The first name of a post is its own. Behind it stand those of earlier posts from here that nobody has answered: if one
    // of them was saved, nothing is saved again.
    namePost() {
        var [high, low] = crypto.getRandomValues(new Uint32Array(2));
        this.posts = [{name: high * 32768 + (low & 32767) + 1, sent: []}, ...this.posts.filter(each => !each.isAnswered)].slice(0, 5);
    },
    wasSaved(post) { return this.saved.includes(post.name); },

    // Objects, which are dates and times, go as texts. The last item may be a text that is not accepted yet: that of an
    // `object`.
    unsent() {
        var items = this.bQueryMode ? [] : [...(this.away ? this.away.items : []), ...this.changedItems()];
        var field = this.bQueryMode ? null : this.typed, row = field ? RF_Page.number(field, "rowno") : -1, object = field && field.getAttribute("gobname");
        if (this.rows[row])
            items.push(this.itemAt(row, this.gobs[object].column, {object, text: field.value}));
        return {rowCount: this.rowCount, answers: this.page, items, criteria: this.criteria()};
    },
    // What somebody looks for, as [row, column, text].
    criteria() {
        var typed = this.typed ? [[RF_Page.number(this.typed, "rowno"), this.gobs[this.typed.getAttribute("gobname")].column, this.typed.value]] : [];
        var held = this.bQueryMode ? this.rows.flatMap((cells, row) => cells.slice(1).map((text, column) => [row, column + 1, text])) : [];
        return this.bQueryMode ? [...held.filter(each => each[2]), ...typed] : [];
    },
    changedItems() {
        return this.rows.flatMap((cells, row) => Object.entries(cells[0].changed || {}).map(([column, text]) => {
            var [value, isObject] = this.keptValue(cells[column]);
            return this.itemAt(row, +column, {value, isObject, text});
        }));
    },
    // `known` is what the page has shown there, and sent. When the next one has something else, somebody else saved that.
    itemAt(row, column, more) {
        var cells = this.rows[row], known = (cells[0].known || {})[column] || [];
        return {row, key: cells[0].key, column, known: [...known, RF_PlainText(cells[column])], ...more};
    },
    keptValue(value) {
        var isObject = value != null && typeof value == "object";
        return [isObject ? RF_PlainText(value) : value, isObject];
    },
    hasKey(item) { return /^\(\(\d+ 0 /.test(item.key); },
    markOf(item) { return JSON.stringify([this.hasKey(item) ? item.key : item.row, item.column, item.text]); },
    // What was typed since a post, whose answer does not know of it.
    typedSince(post, items) { return items.filter(each => !post.sent.includes(this.markOf(each))); },
    typesOn() { return this.posts.length > 0 && this.typedSince(this.posts[0], this.unsent().items).some(each => each.object); },

    // What earlier posts brought, and nobody has saved yet. A host may have made rows for its first page.
    hasHistory() { return /\((Insert|Modify|Delete)Row/.test(this.context); },
    // For people who are asked about it: items of rows that were there. A new row also has what nobody has typed.
    itemsOfHistory() {
        var changes = this.context.matchAll(/\(ModifyRowF? \d+ \((?:\(\d+ [01] (?:'(?:[^~']|~.)*')?\))*\) \(((?:\(\d+ [01] (?:'(?:[^~']|~.)*')?\))*)\)\)/g);
        var plain = text => text.replace(/~060|~(.)/g, (all, sign) => !sign ? "<" : /[nr]/.test(sign) ? " " : sign);
        return Array.from(changes).flatMap(([, values]) => Array.from(values.matchAll(/\((\d+) [01] (?:'((?:[^~']|~.)*)')?\)/g),
            ([, column, text]) => ({column: +column, text: plain(text || "")})));
    },
    hasOwnHistory() { return !!this.answered && this.hasHistory(); },
    // Nothing when there is nothing to keep.
    kept() {
        var unsent = this.unsent(), isOwn = this.hasOwnHistory();
        if (unsent.items.length + unsent.criteria.length == 0 && !(isOwn && this.isChanged))
            return null;
        return Object.assign(unsent, {name: this.name, posts: this.posts, context: isOwn ? this.GetFullContext() : null, earlier: isOwn ? this.itemsOfHistory() : [], isQuery: !!this.bQueryMode});
    },

    // Rows may have moved. New ones have no key to know them by: where they went, the server tells the page that answers.
    foundAt(row, before) { return this.found && this.answered == before.answers ? this.found.get(row) : undefined; },
    placeOf(row, key, before) {
        var found = this.foundAt(row, before);
        if (found != null)
            return this.rows[found] ? found : -1;
        var same = this.rows.flatMap((cells, each) => cells[0].key == key ? [each] : []);
        if (same.length == 1 && this.rows[same[0]][0].status < 2)
            return same[0];
        return same.includes(row) && before.rowCount == this.rowCount ? row : -1;
    },
    // By which the server finds a record that is not on this page: its number here, or one beyond all rows, to go with its
    // key. -1 when it has gone.
    numberAway(item, before) {
        var found = this.foundAt(item.row, before);
        if (found != null)
            return found;
        var isElsewhere = this.hasKey(item) && !this.rows.some(cells => cells[0].key == item.key);
        return isElsewhere && !before.isSought && this.lastRow - this.firstRow + 1 < this.rowCount ? this.rowCount + item.row : -1;
    },
    isThere(item, before) {
        var cells = item.object ? null : this.rows[this.placeOf(item.row, item.key, before)];
        return !!cells && this.keptValue(cells[item.column])[0] === item.value;
    },
    // Perhaps it was saved after all, or has been typed again.
    misses(kept) {
        var isCriterion = ([row, column, text]) => !this.rows[row] || this.rows[row][column] !== text;
        return !!kept.context || kept.items.some(each => !this.isThere(each, kept)) || kept.criteria.some(isCriterion);
    },
    takeUnsent(kept) {
        for (var [sought, number, text] of this.bQueryMode ? kept.criteria : [])
            if (this.rows[sought] && this.cols[number])
                this.store(sought, number, text);
        var dropped = [], away = [];
        for (var item of kept.items.filter(each => !this.isThere(each, kept))) {
            var row = this.placeOf(item.row, item.key, kept), number = row < 0 ? this.numberAway(item, kept) : -1;
            var cells = this.rows[row], column = this.cols[item.column];
            var field = row >= 0 && item.object && this.gobs[item.object] ? this.elementsOf(this.gobs[item.object], row)[0] : null;
            if (number >= 0)
                away.push(Object.assign(item, {row: number}));
            else if (row < 0 || !column || (item.object && !field) || !item.known.includes(RF_PlainText(cells[item.column])))
                dropped.push(item.text);
            else if (field)
                (this.typed = field).value = item.text;
            else
                this.store(row, item.column, item.isObject ? column.parse(item.value) : item.value, item.text);
        }
        if (kept.isSought && away.length == kept.items.length) // the host shows them to nobody
            dropped.push(...away.splice(0).map(each => each.text));
        this.away = away.length > 0 ? {items: away, place: null} : null;
        if (dropped.length > 0)
            alert("The row in which you typed this has changed or gone: " + dropped.join(", "));
    },
    // What was typed into a row that stands on another page now is taken there: that page is asked for, a post without an
    // action. Whoever types on until it comes does so in a field that nobody sees.
    seek(place) {
        var {items} = this.away, typed = items.find(each => each.object), worked = items.find(each => place.isInRow && each.key == place.key);
        var last = typed || worked || items[items.length - 1];
        this.away.items = [...items.filter(each => each != last), last];
        this.away.place = {row: last.row, object: last == worked ? place.object : last.object || this.cols[last.column].objects[0].name, isInRow: true};
        if (typed) {
            var field = document.createElement("textarea");
            field.style = "position:fixed; top:0; clip-path:inset(50%)";
            field.value = typed.text;
            field.oninput = () => typed.text = field.value;
            document.body.append(field);
            field.focus({preventScroll: true});
        }
        this.post("");
    },

    // "Price 19.00, Pieces 3"
    wordsOf(kept) {
        var words = [...kept.earlier, ...kept.items].map(item => {
            var gob = this.cols[item.column] && this.cols[item.column].objects[0], field = gob && this.elementsOf(gob)[0];
            var name = field && field.getAttribute("aria-label"), options = field && (gob.codes || gob.options || Array.from(field.options || [], each => [each.text, each.value]));
            var text = !field || item.object ? item.text : field.type == "checkbox" ? RF_IsCodeOf(field.getAttribute("checkvalue"), item.text) ? "yes" : "no" : RF_WordOf(options, item.text) || item.text;
            return (name ? name.replace(/:$$/, "") + " " : "") + (text || "(nothing)");
        });
        return [...words, ...kept.criteria.map(each => each[2])].join(", ");
    },
    putBack(kept) {
        if (kept.context)
            return this.submit("", kept.context, kept);
        this.posts = [...this.posts, ...kept.posts];
        this.takeUnsent(kept);
        var first = kept.items[0] && this.cols[kept.items[0].column], row = first ? this.placeOf(kept.items[0].row, kept.items[0].key, kept) : -1;
        var field = this.typed || (row >= 0 && Array.from(this.elementsOf(first.objects[0], row)).find(this.canTake));
        if (field)
            field.focus();
        if (this.away)
            this.seek({});
    }
});
Object.assign(RF_Page, {
    visit: Math.random(), // of this page; a browser may show it again as it was
    // A browser may have no store for this page, or no room there.
    keep(name, value) {
        try {
            value == null ? sessionStorage.removeItem("rowframe " + name) : sessionStorage.setItem("rowframe " + name, JSON.stringify(value));
            return true;
        } catch (noStore) {
            return false;
        }
    },
    keptAs(name) {
        try {
            return JSON.parse(sessionStorage.getItem("rowframe " + name));
        } catch (noStore) {
            return null;
        }
    },
    keepTyped(all) {
        var value = all.length > 0 ? all.slice(-20) : null;
        return this.keep("typed", value) || this.keep("typed", value.map(each => Object.assign(each, {context: null})));
    },
    address(way = "") {
        var {pathname, search} = new URL(way, location);
        return pathname + search;
    },
    // Where it may be missed: behind a login stands the page that was left, or where that posts to.
    addressesOf(rf) { return [this.address(), rf.submitForm ? this.address(rf.submitForm.getAttribute("action")) : ""]; },
    // What stands in other reports waits in the browser while one is sent.
    isLeaving(rf) {
        var waits = this.posting && (rf.peers.includes(this.posting.rf) || this.keep("room", ""));
        return !rf.owner && rf.HasChanges() && !waits;
    },
    // A post leaves the page, too. Whoever leaves after that has stopped it, or does not wait for its answer.
    beforeLeaving(event) {
        if (this.posting && this.posting.hasBegun)
            this.posting = null;
        else if (this.posting)
            this.posting.hasBegun = true;
        if (!this.isReloading && Array.from(this.reports.values()).some(rf => this.isLeaving(rf)))
            event.preventDefault();
    },
    leave() {
        if (this.isReloading)
            return;
        var {rf: sender, action, again} = this.posting || {}, left = {visit: this.visit, isSought: !!sender && action == ""};
        var own = Array.from(this.reports.values()).filter(rf => !rf.owner).map(rf => [rf, again && rf == sender ? again : rf.kept()]);
        this.keepTyped([...(this.keptAs("typed") || []).filter(each => each.visit != this.visit),
            ...own.filter(([, kept]) => kept).map(([rf, kept]) => Object.assign({addresses: this.addressesOf(rf)}, kept, left))]);
        if (sender)
            this.keep("place", Object.assign(sender.placeIn(action), left, again ? {answers: again.answers} : {}));
    },
    // A browser may show a page as it was before it was saved from: the row would have the old text, and refuse a new one.
    isOutdated(rf, all) {
        return rf.madeAt < this.keptAs("savedAt") || all.some(each => each.answers == rf.page && each.posts.length > 0);
    },
    arrive(isAsItWas) {
        var way = isAsItWas ? "" : (performance.getEntriesByType("navigation")[0] || {}).type, all = this.keptAs("typed") || [];
        var reports = Array.from(this.reports.values()).filter(rf => !rf.owner);
        if ((isAsItWas || way == "back_forward") && reports.some(rf => this.isOutdated(rf, all))) {
            this.isReloading = true;
            return location.reload();
        }
        var place = this.keptAs("place"), sender = place && this.reports.get(place.rf), isAnswered = !!sender && sender.answered == place.answers;
        var isSaved = !!sender && !!place.post && sender.wasSaved(place.post);
        this.isAnswer = way == "navigate" && isAnswered;
        this.posting = null;
        reports.forEach(rf => rf.bSubmitted = false);
        if (isAnswered || isSaved)
            this.keep("place", null);
        this.keepTyped(all.filter(each => !(isAsItWas && each.visit == this.visit) && this.staysKept(each, reports, isAnswered && each.visit == place.visit ? sender : null)));
        for (var field of way == "back_forward" || way == "reload" ? document.querySelectorAll("[rf][rowno][gobname]") : [])
            this.showHeld(field);
        reports.forEach(rf => rf.tellRefusals());
        // Behind a redirect, too, but not when somebody goes on from there.
        var isNext = isAnswered || (isSaved && performance.getEntriesByType("navigation")[0].redirectCount > 0);
        if (isNext && Date.now() - place.at < 60000)
            this.standAt(place, sender);
        var refused = document.querySelector(".rfrefused");
        if (refused)
            refused.scrollIntoView({block: "nearest"});
        for (var rf of reports)
            if (rf.typed) // is judged once somebody leaves the field, and until then no other takes anything
                rf.typed.focus({preventScroll: true});
        this.tellSearch();
        this.frameFields();
        var seeking = reports.find(rf => rf.away);
        if (seeking)
            return seeking.seek(place || {});
        reports.forEach(rf => this.offer(rf));
    },
    // What was saved goes. The answer to a post is the same page, which goes on: what was typed while it was under way, or
    // into another report, is still being typed.
    staysKept(each, reports, answering) {
        var rf = reports.find(other => other.name == each.name), teller = rf || reports[0], saved = teller && each.posts.find(post => teller.wasSaved(post));
        var last = saved || (rf && rf == answering && each.posts[0]);
        if (saved)
            this.keep("savedAt", Math.max(teller.madeAt, this.keptAs("savedAt")));
        if (last)
            Object.assign(each, {items: teller.typedSince(last, each.items), criteria: [], posts: [], context: null});
        if (!rf || !answering)
            return each.items.length + each.criteria.length > 0 || !!each.context;
        if (rf == answering || !answering.peers.includes(rf))
            rf.takeUnsent(each);
        return false;
    },
    // In the page and not above it, so that it covers no field.
    offer(rf) {
        var all = this.keptAs("typed") || [], here = document.getElementById(rf.name + "_rowframe") || rf.dataForm;
        var isMeant = each => each.name == rf.name && each.isQuery == !!rf.bQueryMode && each.addresses.includes(this.address()) && !(each.context && rf.hasOwnHistory());
        var kept = all.filter(isMeant).filter(each => rf.misses(each)).pop(), answer = isWanted => {
            box.remove();
            this.keepTyped((this.keptAs("typed") || []).filter(each => each.visit != kept.visit || each.name != kept.name));
            isWanted ? rf.putBack(kept) : this.offer(rf);
        };
        if (!kept || !here)
            return;
        var box = document.createElement("div"), words = rf.wordsOf(kept);
        box.className = "rfkept";
        box.append((words ? "You typed this here before: " + words + "." : "You changed rows here before, and did not save them.") + " ");
        for (let [word, isWanted] of [["Put it back", true], ["Forget it", false]])
            box.append(Object.assign(document.createElement("button"), {type: "button", textContent: word, onclick: () => answer(isWanted)}), " ");
        here.before(box);
        this.tell(box.firstChild.textContent);
    },
});
